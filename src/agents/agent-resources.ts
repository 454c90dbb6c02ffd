import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import type {
  ResourceListPageSchema,
  ResourceListSchema,
  ResourceReadSchema,
  ResourceRemoveSchema,
  ResourceSavedSchema,
  ResourceTextPageSchema,
  ResourceWriteSchema,
} from '../contracts/agents/resources.js';
import { atomicFile, sweepStaged } from '../kernel/atomic-file.js';
import { AgentStoreError } from '../kernel/errors.js';
import { sha256 } from '../kernel/json.js';
import { managedPath } from '../kernel/managed-path.js';
import { listPage, textIdentity, textPage } from '../kernel/pages.js';
import { mapsAsObjects } from '../kernel/records.js';
import { readSmallFile } from '../kernel/small-file.js';
import { textFile } from '../kernel/text-file.js';
import type { AgentStore } from './agent-store.js';
import { builtinFor } from './built-in-resources.js';
import type { SkillLibrary } from './global-resources.js';
import {
  hasInstructions,
  listResourceFiles,
  type ResourceTexts,
  readResourceFiles,
  resourceText,
} from './resource-files.js';

type Texts = ReadonlyMap<string, string>;

/** An agent with all the texts that one run of it works with. */
export interface ResourceSnapshot {
  readonly agent: AgentRecordSchema;
  readonly resources: Texts;
  /** The agent's files that were left out, and why. */
  readonly warnings: readonly string[];
}

export interface ResourceSources {
  readonly library: SkillLibrary;
  /** The files of the skills that come with the application, below "predefine-skills". */
  readonly productSkills?: (ids: readonly string[]) => Texts;
}

const ENTRIES = 5;
const UNITS = 800;

const conflict = (detail: string) => new AgentStoreError('AGENT_CONFLICT', detail);

/** The texts that make an agent behave as it does: its own, and those of the skills that it has selected. */
export class AgentResources {
  readonly #library: SkillLibrary;
  readonly #productSkills: (ids: readonly string[]) => Texts;

  constructor(
    private readonly agents: Pick<AgentStore, 'access' | 'look'>,
    { library, productSkills = () => new Map() }: ResourceSources,
  ) {
    this.#library = library;
    this.#productSkills = productSkills;
  }

  /** What a run that starts now would work with. Later changes don't reach it. */
  async snapshot(agentId: string): Promise<ResourceSnapshot> {
    const [agent, own] = await this.agents.look(agentId, async (agent) => [agent, await ownTexts(agent)] as const);
    return this.#withSkills(agent, own);
  }

  /** The agent, and whether `snapshot` would succeed now. */
  async check(agentId: string): Promise<{ readonly agent: AgentRecordSchema; readonly hasResources: boolean }> {
    const [agent, hasOwn] = await this.agents.look(
      agentId,
      async (agent) => [agent, builtinFor(agent) !== null || (await hasInstructions(agent.directory))] as const,
    );
    const hasResources =
      hasOwn &&
      (await this.#withSkills(agent, { texts: new Map(), warnings: [] }).then(
        () => true,
        () => false, // a run that starts hears why
      ));
    return { agent, hasResources };
  }

  /** The same from within `access`, which holds the agent. */
  async snapshotFor(agent: AgentRecordSchema): Promise<ResourceSnapshot> {
    return this.#withSkills(agent, await ownTexts(agent));
  }

  async #withSkills(agent: AgentRecordSchema, { texts, warnings }: ResourceTexts): Promise<ResourceSnapshot> {
    const resources = new Map([...texts, ...this.#assigned(agent), ...(await this.#selected(agent))]);
    return { agent, resources, warnings };
  }

  /**
   * Writes the snapshot of an agent whose texts are not all in its folder into a folder that is named after them, and
   * gives its path. Folders of earlier versions stay: a run may still use them.
   */
  async materializeVersion({ agent, resources }: Omit<ResourceSnapshot, 'warnings'>): Promise<string | undefined> {
    if (!agent.harnessResources && !agent.resourceSelection?.skills.length) return undefined;
    const folder = `harness-resources/${sha256(JSON.stringify(resources, mapsAsObjects))}`;
    for (const [path, text] of resources) {
      if (readSmallFile(join(agent.directory, folder, path))?.toString() === text) continue; // all of them, as a rule
      const file = await managedPath(agent.directory, `${folder}/${path}`, true);
      if ((await textFile(file, Number.POSITIVE_INFINITY)) !== text) await atomicFile(file, text);
    }
    return join(agent.directory, folder);
  }

  async list({ agentId, offset }: ResourceListSchema): Promise<ResourceListPageSchema> {
    const [agent, own] = await this.agents.look(agentId, async (agent) => {
      const built = builtinFor(agent);
      if (built) return [agent, [...built]] as const;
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
      const built = builtinFor(agent);
      return [agent, built ? built.get(path) : await textFile(await managedPath(agent.directory, path))] as const;
    });
    const assigned = this.#assigned(agent).get(path);
    if (path.startsWith('predefine-skills/') && assigned === undefined) {
      throw new AgentStoreError('AGENT_NOT_FOUND', 'This product skill is not assigned to the Agent.');
    }
    const text = (await this.#selected(agent)).get(path) ?? assigned ?? own;
    if (text == null) throw new AgentStoreError('AGENT_NOT_FOUND', 'Resource not found.');
    const identity = textIdentity(text);
    if (expectedHash !== undefined && expectedHash !== identity.sha256) {
      throw conflict('Resource changed; restart the read.');
    }
    return { path, ...identity, ...textPage(text, offset, { units: UNITS }) };
  }

  /** Saving the same text again is fine, whatever the caller believed to be there. */
  async write(request: ResourceWriteSchema): Promise<ResourceSavedSchema> {
    const { agentId, path, expectedRevision, expectedHash, content } = request;
    await this.agents.access(agentId, { expectedRevision, mutableDefinition: true }, async ({ directory }) => {
      const file = await managedPath(directory, path, true);
      const current = await textFile(file);
      if (current === content) return;
      if ((current === null ? null : sha256(current)) !== expectedHash) {
        throw conflict('Resource changed. Inspect before retrying.');
      }
      await sweepStaged(file);
      await atomicFile(file, content);
    });
    return { path, ...textIdentity(content) };
  }

  async remove(request: ResourceRemoveSchema): Promise<{ path: string; removed: true }> {
    const { agentId, path, expectedRevision, expectedHash } = request;
    await this.agents.access(agentId, { expectedRevision, mutableDefinition: true }, async ({ directory }) => {
      if (path === 'AGENTS.md') {
        throw new AgentStoreError('AGENT_INVALID', 'Replace instructions instead of deleting AGENTS.md.');
      }
      const file = await managedPath(directory, path);
      const current = await textFile(file);
      if (current !== null && sha256(current) !== expectedHash) throw conflict('Resource changed before deletion.');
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

async function ownTexts(agent: AgentRecordSchema): Promise<ResourceTexts> {
  const built = builtinFor(agent);
  return built ? { texts: built, warnings: [] } : readResourceFiles(agent.directory);
}
