import { resolve } from 'node:path';
import type { z } from 'zod';
import type { AvailableConnection } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { type AgentCreateSchema, AgentDeleteSchema, AgentUpdateSchema } from '../../contracts/agents/agent-changes.js';
import type { AgentIconId } from '../../contracts/agents/icons.js';
import {
  AgentArchiveSchema,
  AgentGroupSaveSchema,
  type AgentGroupsSchema,
  AgentOrganizeSchema,
} from '../../contracts/agents/organization.js';
import { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import { ConnectionConsentSchema } from '../../contracts/connections/consent.js';
import { Refusal } from '../../contracts/operation.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import type { BeforeChange } from '../kept-versions.js';
import { consentedAgent, tracedAgent, updatedAgent } from './agent-changes.js';
import { requireAgentFolder } from './agent-folder.js';
import { bootstrapWorkspace } from './bootstrap.js';
import { type AffectedAgent, withoutConnection } from './connection-removal.js';
import { createAgent } from './creation.js';
import { type CreationOrigin, creationRequest } from './creation-request.js';
import { deleteAgent } from './deletion.js';
import { withAgentsOrganized, withGroupChange } from './groups.js';
import { type Registry, requireEditable, requireRevision, revisedAgent, selectAgent, withAgents } from './registry.js';
import { type RegistryAccess, RegistryFile } from './registry-file.js';
import { initializeSelections, lacksSelections } from './resource-selections.js';
import { retainedAgentIds } from './retained-agents.js';

/** What must hold for an agent before its files are touched. */
export interface AccessRules {
  /** The agent must be as the caller last saw it. */
  readonly expectedRevision?: number;
  /** The action changes instructions, skills or scripts: only the user's own agents, and only with their revision. */
  readonly mutableDefinition?: boolean;
}

/** Saves the record. Its revision is the caller's to raise; id, directory and ownership never change. */
export type Commit = (agent: AgentRecordSchema) => Promise<AgentRecordSchema>;

/**
 * The agents of the selected workspace, and the only way to their files. The records it gives are shared and frozen.
 *
 * Calls take turns, each in the workspace that was selected when it was made. So an action must be quick, and another
 * call of the same store from within it is refused: it would wait for ever.
 */
export class AgentStore {
  readonly #files = new SerialQueue();
  /** Makes and removes whole folders, one at a time. That may take long, and enters `#files` only for moments. */
  readonly #folders = new SerialQueue();
  #registry: RegistryFile | undefined;

  /** `workspace` gives the selected folder. */
  constructor(private readonly workspace: () => string) {}

  /**
   * Makes the selected workspace ready, and gives its system agents. Call it before anything else, and for the folder of
   * another workspace before that is selected.
   */
  bootstrap(folder?: string): Promise<AgentRecordSchema[]> {
    return this.#inFolders(bootstrapWorkspace, folder === undefined ? undefined : new RegistryFile(resolve(folder)));
  }

  /** Every agent in the order of registration, archived ones too. */
  async list(): Promise<readonly AgentRecordSchema[]> {
    return (await this.#read()).agents;
  }

  /** The agent, whose folder is there and safe to use. */
  get(agentId: string): Promise<AgentRecordSchema> {
    return this.look(agentId, (agent) => agent);
  }

  /** `access` for an action that changes nothing. It shares its turn with others that only look. */
  async look<Result>(agentId: string, action: (agent: AgentRecordSchema) => Result | Promise<Result>): Promise<Result> {
    const registry = this.#selected();
    return this.#files.share(async () => {
      const agent = selectAgent(await registry.read(), agentId);
      await requireAgentFolder(agent.directory);
      return action(agent);
    });
  }

  /** Runs `action` while nobody else touches any agent or its files. */
  access<Result>(
    agentId: string,
    { expectedRevision, mutableDefinition = false }: AccessRules,
    action: (agent: AgentRecordSchema, commit: Commit) => Result | Promise<Result>,
  ): Promise<Result> {
    return this.#withAgent(agentId, async (agent, commit) => {
      if (mutableDefinition) {
        if (agent.harnessResources) {
          throw new Refusal(
            'AGENT_CONFLICT',
            'This Agent uses versioned resources. Propose a new improvement to edit them; rollback remains available.',
          );
        }
        requireEditable(agent, expectedRevision);
      } else if (expectedRevision !== undefined) {
        requireRevision(agent, expectedRevision, 'Agent configuration changed.');
      }
      await requireAgentFolder(agent.directory);
      return action(agent, commit);
    });
  }

  /** Makes an agent of the user's own. The same input with the same key gives the agent that is there already. */
  async create(
    input: z.input<typeof AgentCreateSchema>,
    key: string,
    origin: CreationOrigin = {},
  ): Promise<AgentRecordSchema> {
    const request = creationRequest(input, key, origin);
    return this.#inFolders((registry) => createAgent(registry, request));
  }

  /** `sources` are the accounts whose data went into the request. */
  async update(
    input: z.input<typeof AgentUpdateSchema>,
    sources: ConnectionBindingsSchema = [],
    before?: BeforeChange,
  ): Promise<AgentRecordSchema> {
    const request = AgentUpdateSchema.parse(input);
    return this.#withAgent(request.agentId, async (agent, commit) => {
      const updated = updatedAgent(agent, request, sources);
      await requireAgentFolder(agent.directory);
      await before?.(agent, { record: updated });
      return commit(updated);
    });
  }

  /** Deletes an agent of the user's own with all its files. An agent that is gone already is fine. */
  async delete(input: z.input<typeof AgentDeleteSchema>): Promise<{ agentId: string; deleted: true }> {
    const request = AgentDeleteSchema.parse(input);
    await this.#inFolders((registry) => deleteAgent(registry, request));
    return { agentId: request.agentId, deleted: true };
  }

  async archive(input: z.input<typeof AgentArchiveSchema>): Promise<AgentRecordSchema> {
    const { agentId, expectedRevision, archived } = AgentArchiveSchema.parse(input);
    return this.#withAgent(agentId, (agent, commit) => {
      requireEditable(agent, expectedRevision);
      return commit(revisedAgent(agent, { archived }));
    });
  }

  /** Null when the agent has changed since `revision`, or has an icon and only a missing one was to be set. */
  setIcon(
    agentId: string,
    revision: number,
    icon: AgentIconId,
    onlyIfEmpty: boolean,
  ): Promise<AgentRecordSchema | null> {
    return this.#withAgent(agentId, async (agent, commit) => {
      if (agent.ownership === 'system') {
        throw new Refusal('AGENT_PROTECTED', 'System Agents keep their fixed avatar.');
      }
      return agent.revision !== revision || (onlyIfEmpty && agent.icon) ? null : commit({ ...agent, icon });
    });
  }

  /** Takes a removed account from all agents that use it, or from none when one of them has changed. */
  async detachConnection(connectionId: string, connectorId: string, affected: readonly AffectedAgent[]): Promise<void> {
    await this.#inFiles((registry) =>
      registry.revise((current) => withoutConnection(current, connectionId, connectorId, affected)),
    );
  }

  /** Only who has shown the user what will be sent where may save an approval. Null withdraws it. */
  async setConnectionConsent(
    agentId: string,
    expectedRevision: number,
    consent: z.input<typeof ConnectionConsentSchema> | null,
    expectedDirectory?: string,
  ): Promise<AgentRecordSchema> {
    const checked = ConnectionConsentSchema.nullable().parse(consent);
    return this.#withAgent(agentId, async (agent, commit) => {
      const next = consentedAgent(agent, expectedRevision, checked, expectedDirectory);
      await requireAgentFolder(agent.directory);
      return commit(next);
    });
  }

  /** Notes that data of these accounts goes into the agent's files. It grants nothing and raises no revision. */
  async recordResourceSources(
    agentId: string,
    expectedDirectory: string,
    sources: ConnectionBindingsSchema,
  ): Promise<AgentRecordSchema> {
    const checked = ConnectionBindingsSchema.parse(sources);
    return this.#withAgent(agentId, async (agent, commit) => {
      const next = tracedAgent(agent, expectedDirectory, checked);
      return next === agent ? agent : commit(next);
    });
  }

  async groups(): Promise<AgentGroupsSchema> {
    return (await this.#read()).organization;
  }

  async saveGroup(input: z.input<typeof AgentGroupSaveSchema>): Promise<AgentGroupsSchema> {
    const request = AgentGroupSaveSchema.parse(input);
    const saved = await this.#inFiles((registry) => registry.revise((current) => withGroupChange(current, request)));
    return saved.organization;
  }

  /** Moves agents into a group or marks them as favourites, all or none. */
  async organize(input: z.input<typeof AgentOrganizeSchema>): Promise<{ agentIds: string[] }> {
    const request = AgentOrganizeSchema.parse(input);
    await this.#inFiles((registry) => registry.revise((current) => withAgentsOrganized(current, request)));
    return { agentIds: request.agents.map(({ agentId }) => agentId) };
  }

  /** Whether `initializeResourceSelections` has anything to do. Costs next to nothing. */
  async lackResourceSelections(): Promise<boolean> {
    return lacksSelections(await this.#read());
  }

  /**
   * Gives agents without a selection of tools, plug-ins and accounts their first one. Call it before anything that offers
   * more to select.
   */
  async initializeResourceSelections(
    plugins: readonly string[],
    connections: readonly AvailableConnection[],
  ): Promise<void> {
    const registry = this.#selected();
    if (lacksSelections(await this.#files.share(() => registry.read()))) {
      await this.#files.run(() => initializeSelections(registry, plugins, connections));
    }
  }

  /** For clean-ups; see `retainedAgentIds`. */
  retainedIds(): Promise<Set<string> | undefined> {
    return this.#inFiles(retainedAgentIds);
  }

  /** Resolves when everything asked for so far has ended. */
  async settled(): Promise<void> {
    await this.#folders.settled();
    await this.#files.settled();
  }

  async #withAgent<Result>(
    agentId: string,
    work: (agent: AgentRecordSchema, commit: Commit) => Promise<Result>,
  ): Promise<Result> {
    return this.#inFiles(async (registry) => {
      const agent = selectAgent(await registry.read(), agentId);
      return work(agent, async (next) => {
        const { id, directory, ownership } = next;
        if (id !== agent.id || directory !== agent.directory || ownership !== agent.ownership) {
          throw new Refusal('AGENT_INVALID', 'Agent identity cannot change.');
        }
        const saved = await registry.revise((current) => {
          selectAgent(current, id); // its owner may have edited the registry meanwhile
          return withAgents(current, [next]);
        });
        return selectAgent(saved, id);
      });
    });
  }

  async #read(): Promise<Registry> {
    const registry = this.#selected();
    return this.#files.share(() => registry.read());
  }

  async #inFiles<Result>(work: (registry: RegistryAccess) => Promise<Result>): Promise<Result> {
    const registry = this.#selected();
    return this.#files.run(() => work(registry));
  }

  async #inFolders<Result>(
    work: (registry: RegistryAccess) => Promise<Result>,
    registry: RegistryAccess = this.#selected(),
  ): Promise<Result> {
    return this.#folders.run(() =>
      work({
        root: registry.root,
        read: () => this.#files.run(() => registry.read()),
        revise: (change) => this.#files.run(() => registry.revise(change)),
      }),
    );
  }

  #selected(): RegistryFile {
    const root = resolve(this.workspace());
    if (this.#registry?.root !== root) this.#registry = new RegistryFile(root);
    return this.#registry;
  }
}
