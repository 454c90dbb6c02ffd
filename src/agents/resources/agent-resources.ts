import { rm } from 'node:fs/promises';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import type {
  ResourceListPageSchema,
  ResourceListSchema,
  ResourceReadSchema,
  ResourceRemoveSchema,
  ResourceSavedSchema,
  ResourceTextPageSchema,
  ResourceWriteSchema,
} from '../../contracts/agents/resources.js';
import { Refusal } from '../../contracts/operation.js';
import { resourceFiles } from '../../formats/agent-resources.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import { managedPath } from '../../kernel/managed-path.js';
import { listPage, textIdentity, textPage } from '../../kernel/pages.js';
import { Recent } from '../../kernel/recent.js';
import { textFile } from '../../kernel/text-file.js';
import type { BeforeChange } from '../kept-versions.js';
import type { AgentStore } from '../store/agent-store.js';
import { builtinFor } from './built-in-resources.js';
import type { SkillLibrary } from './global-resources.js';
import { ownResources, versionedTexts } from './own-resources.js';
import {
  listResourceFiles,
  type OwnFile,
  type ResourceTexts,
  requirePortable,
  requireUsable,
  resourceText,
} from './resource-files.js';
import { versionFolder } from './version-folder.js';

type Texts = ReadonlyMap<string, string>;

/** An agent with all the texts that one run of it works with. */
export interface ResourceSnapshot {
  readonly agent: AgentRecordSchema;
  readonly resources: Texts;
  /** The agent's files that are more than texts. */
  readonly files: readonly OwnFile[];
  /** The agent's files that were left out, and why. */
  readonly warnings: readonly string[];
}

export interface CheckedResources {
  readonly agent: AgentRecordSchema;
  readonly hasResources: boolean;
  readonly warnings: ResourceSnapshot['warnings'];
}

export interface ResourceSources {
  readonly library: SkillLibrary;
  /** The files of the skills that come with the application, below "predefine-skills". */
  readonly productSkills?: (ids: readonly string[]) => Texts;
}

const ENTRIES = 5;
const UNITS = 800;

/** The texts that make an agent behave as it does: its own, and those of the skills that it has selected. */
export class AgentResources {
  readonly #library: SkillLibrary;
  readonly #checked = new Recent<string, { readonly stamp: string; readonly warnings: readonly string[] | undefined }>(
    500,
  );
  readonly #productSkills: (ids: readonly string[]) => Texts;

  constructor(
    private readonly agents: Pick<AgentStore, 'access' | 'look'>,
    { library, productSkills = () => new Map() }: ResourceSources,
  ) {
    this.#library = library;
    this.#productSkills = productSkills;
  }

  /** What a run that starts now would work with. Later changes don't reach it. `isShipped` leaves out what has improved it. */
  async snapshot(agentId: string, { isShipped = false } = {}): Promise<ResourceSnapshot> {
    const [agent, own] = await this.agents.look(agentId, async (current) => {
      const agent = isShipped ? { ...current, harnessResources: undefined } : current;
      return [agent, await ownResources(agent)] as const;
    });
    return this.#withSkills(agent, own);
  }

  /** The agent's own texts: no skills that it shares with others. */
  async own(agentId: string): Promise<Pick<ResourceSnapshot, 'agent' | 'resources'>> {
    return this.agents.look(agentId, async (agent) => ({ agent, resources: (await ownResources(agent)).texts }));
  }

  /** The agent, whether `snapshot` would succeed now, and what it would leave out. */
  async check(agentId: string): Promise<CheckedResources> {
    const [agent, warnings] = await this.agents.look(
      agentId,
      async (agent) => [agent, await this.#leftOut(agent)] as const,
    );
    const hasResources =
      warnings !== undefined &&
      (await this.#withSkills(agent, { texts: new Map(), files: [], warnings: [] }).then(
        () => true,
        () => false, // a run that starts hears why
      ));
    return { agent, hasResources, warnings: warnings ?? [] };
  }

  /** Undefined when the agent's own texts cannot be had. They are read anew only when one of the files has changed. */
  async #leftOut(agent: AgentRecordSchema): Promise<readonly string[] | undefined> {
    if (agent.ownership === 'system') return [];
    const stamps = [agent.revision, agent.directory];
    for await (const found of resourceFiles(agent.directory)) {
      stamps.push(found.path, 'stamp' in found ? found.stamp : String(found.error));
    }
    const stamp = sha256(JSON.stringify(stamps));
    const known = this.#checked.get(agent.id);
    if (known?.stamp === stamp) return known.warnings;
    const warnings = await ownResources(agent).then(
      (own) => own.warnings,
      () => undefined,
    );
    this.#checked.set(agent.id, { stamp, warnings });
    return warnings;
  }

  /** The texts that a version of the agent holds, from within `access`. All others remain its own in each version. */
  versionedTexts(agent: AgentRecordSchema): Promise<Texts> {
    return versionedTexts(agent);
  }

  async #withSkills(agent: AgentRecordSchema, { texts, ...own }: ResourceTexts): Promise<ResourceSnapshot> {
    const resources = new Map([...texts, ...this.#assigned(agent), ...(await this.#selected(agent))]);
    return { agent, resources, ...own };
  }

  /** Where a run finds the files of an agent that are not all in its folder. Undefined when they are. */
  async materializeVersion({ agent, ...own }: Omit<ResourceSnapshot, 'warnings'>): Promise<string | undefined> {
    if (!agent.harnessResources && !agent.resourceSelection?.skills.length) return undefined;
    return versionFolder(agent.directory, own);
  }

  async list({ agentId, offset }: ResourceListSchema): Promise<ResourceListPageSchema> {
    const [agent, own] = await this.agents.look(agentId, async (agent) => {
      if (builtinFor(agent)) return [agent, [...(await ownResources(agent)).texts]] as const;
      const files = await listResourceFiles(agent.directory);
      // Whatever is on another page is not read: everybody waits for this.
      const isShown = (index: number) => index >= offset && index < offset + ENTRIES;
      const texts = files.map(
        async (file, index) => [file.path, isShown(index) ? await resourceText(file) : ''] as const,
      );
      return [agent, await Promise.all(texts)] as const;
    });
    const all = [...own, ...this.#assigned(agent), ...(await this.#selected(agent))];
    const { items, ...end } = listPage(all, { offset, limit: ENTRIES }, ([path, text]) => {
      const { sha256, totalBytes } = textIdentity(text ?? '');
      return { path, bytes: totalBytes, sha256 };
    });
    return { resources: items, ...end };
  }

  async read({ agentId, path, offset, expectedHash }: ResourceReadSchema): Promise<ResourceTextPageSchema> {
    const [agent, own] = await this.agents.look(agentId, async (agent) => {
      const own = builtinFor(agent) && (await ownResources(agent)).texts;
      return [agent, own ? own.get(path) : await textFile(await managedPath(agent.directory, path))] as const;
    });
    const assigned = this.#assigned(agent).get(path);
    if (path.startsWith('predefine-skills/') && assigned === undefined) {
      throw new Refusal('AGENT_NOT_FOUND', 'This product skill is not assigned to the Agent.');
    }
    const text = (await this.#selected(agent)).get(path) ?? assigned ?? own;
    if (text == null) throw new Refusal('AGENT_NOT_FOUND', 'Resource not found.');
    const identity = textIdentity(text);
    if (expectedHash !== undefined && expectedHash !== identity.sha256) {
      throw conflict('Resource changed; restart the read.');
    }
    return { path, ...identity, ...textPage(text, offset, { units: UNITS }) };
  }

  /** Saving the same text again is fine, whatever the caller believed to be there. */
  async write(request: ResourceWriteSchema, before?: BeforeChange): Promise<ResourceSavedSchema> {
    const { agentId, path, expectedRevision, expectedHash, content } = request;
    await this.agents.access(agentId, { expectedRevision, mutableDefinition: true }, async (agent) => {
      const file = await managedPath(agent.directory, path, true);
      const current = await textFile(file);
      if (current === content) return;
      if ((current === null ? null : sha256(current)) !== expectedHash) {
        throw conflict('Resource changed. Inspect before retrying.');
      }
      if (current === null) requirePortable(path);
      requireUsable(path, content);
      await before?.(agent, { file: { path, before: current, after: content } });
      await sweepStaged(file);
      await atomicFile(file, content);
    });
    return { path, ...textIdentity(content) };
  }

  async remove(request: ResourceRemoveSchema, before?: BeforeChange): Promise<{ path: string; removed: true }> {
    const { agentId, path, expectedRevision, expectedHash } = request;
    await this.agents.access(agentId, { expectedRevision, mutableDefinition: true }, async (agent) => {
      if (path === 'AGENTS.md') {
        throw invalid('Replace instructions instead of deleting AGENTS.md.');
      }
      const file = await managedPath(agent.directory, path);
      const current = await textFile(file);
      if (current === null) return;
      if (sha256(current) !== expectedHash) throw conflict('Resource changed before deletion.');
      await before?.(agent, { file: { path, before: current, after: null } });
      await rm(file, { force: true });
    });
    return { path, removed: true };
  }

  #assigned({ resourceSelection, bundledSkills }: AgentRecordSchema): Texts {
    return this.#productSkills(resourceSelection?.bundledSkills ?? bundledSkills);
  }

  async #selected({ resourceSelection }: AgentRecordSchema): Promise<Texts> {
    return resourceSelection ? this.#library.snapshot(resourceSelection) : new Map();
  }
}
