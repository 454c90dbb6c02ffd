import type { z } from 'zod';
import type { Connections } from '../connections/service.js';
import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import { AgentCreateSchema, type AgentUpdateSchema } from '../contracts/agents/agent-changes.js';
import type { AgentValidationSchema, FieldErrorSchema } from '../contracts/agents/agents.js';
import {
  BUNDLED_SKILL_IDS,
  type ResourceSelectionSchema,
  toolsWithSkill,
} from '../contracts/agents/resource-selection.js';
import { filterConnectorBindings, selectedConnectorIds } from '../contracts/connections/account-selection.js';
import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';
import { Refusal } from '../contracts/operation.js';
import { firstRows } from '../kernel/pages.js';
import { cutText } from '../kernel/text.js';
import type { AgentIcons } from './agent-icons.js';
import type { BeforeChange } from './kept-versions.js';
import { bindingErrors, connectorConfigurationErrors } from './readiness/configuration-errors.js';
import { selectedInputErrors } from './readiness/selected-inputs.js';
import type { PiPlugins, SkillLibrary } from './resources/global-resources.js';
import type { AgentStore } from './store/agent-store.js';

export interface ConfigurationServices {
  readonly agents: Pick<AgentStore, 'get' | 'create' | 'update'>;
  readonly connections: Connections;
  readonly library: SkillLibrary;
  readonly plugins: PiPlugins;
  readonly icons: Pick<AgentIcons, 'fill'>;
}

/** There can be an error for every few bytes of a request, and the reply has to hold them. */
const MAX_ERROR_BYTES = 16_000;

type Patch = AgentUpdateSchema['patch'];

/** Saves what somebody wants an agent to be, once everything that it names is known to exist. */
export class AgentConfigurations {
  constructor(private readonly services: ConfigurationServices) {}

  /** Says what `create` would find wrong, and changes nothing. */
  async validate(configuration: unknown): Promise<AgentValidationSchema> {
    const { data, error } = AgentCreateSchema.safeParse(configuration);
    const errors = error
      ? error.issues.map(({ path, message }) => ({ field: path.join('.'), message: cutText(message, { units: 240 }) }))
      : [...(await selectedInputErrors('/', data.inputs, true)), ...this.#errorsIn(data)];
    return {
      valid: errors.length === 0,
      errors: firstRows(errors, MAX_ERROR_BYTES),
      recommendations: [
        'Use new:true for independent recurring tasks; keep Bash disabled unless needed. Inspect capabilities and run a representative trial before claiming readiness.',
      ],
    };
  }

  /** `sent` is the request without any defaults: a repeated one is recognised by what it says. */
  async create(
    sent: z.input<typeof AgentCreateSchema>,
    key: string | undefined,
    sources: ConnectionBindingsSchema = [],
  ): Promise<AgentRecordSchema> {
    const { agents, connections, icons } = this.services;
    const { resourceSelection } = sent;
    refuse(this.#errorsIn(sent));
    if (key === undefined) {
      throw new Refusal('INVALID_REQUEST', 'Agent creation requires an idempotency key.', ['idempotencyKey']);
    }
    if (resourceSelection) await this.#check(resourceSelection);
    const enabledConnectors = resourceSelection && selectedConnectorIds({ resourceSelection }, connections.list());
    const agent = await agents.create({ ...sent, ...(enabledConnectors && { enabledConnectors }) }, key, { sources });
    if (!agent.connectionSources?.length) icons.fill(agent);
    return agent;
  }

  async update(
    request: AgentUpdateSchema,
    sources: ConnectionBindingsSchema = [],
    before?: BeforeChange,
  ): Promise<AgentRecordSchema> {
    const { agents, icons } = this.services;
    const { agentId, patch } = request;
    const saved = await agents.get(agentId);
    refuse(this.#errorsIn(patch, saved.enabledConnectors));
    if (patch.resourceSelection) await this.#check(patch.resourceSelection);
    const agent = await agents.update({ ...request, patch: await this.#aligned(agentId, patch) }, sources, before);
    const isNewWork = [patch.name, patch.purpose, patch.defaultTask].some((text) => text !== undefined);
    if (isNewWork && !agent.connectionSources?.length) icons.fill(agent);
    return agent;
  }

  /** Accounts and connectors say the same, whichever of them the patch names, and so do skills and their tools. */
  async #aligned(agentId: string, patch: Patch): Promise<Patch> {
    const accounts = this.services.connections.list();
    const { resourceSelection, connections, enabledConnectors, bundledSkills } = patch;
    if (resourceSelection) {
      return { ...patch, enabledConnectors: selectedConnectorIds({ resourceSelection }, accounts) };
    }
    if (!connections && !enabledConnectors && !bundledSkills) return patch;
    const saved = await this.services.agents.get(agentId);
    const selection = saved.resourceSelection;
    if (!selection) return patch;
    const kept = filterConnectorBindings(
      connections ?? selection.connections,
      accounts,
      enabledConnectors ?? saved.enabledConnectors,
    );
    const isAboutAccounts = connections !== undefined || enabledConnectors !== undefined;
    return {
      ...patch,
      resourceSelection: {
        ...selection,
        ...(isAboutAccounts && { connections: kept }),
        ...(selection.bundledSkills && bundledSkills && { bundledSkills }), // the selection's own would hide them
        tools: toolsAfter(selection.tools, selection.bundledSkills ?? saved.bundledSkills, bundledSkills),
      },
    };
  }

  #errorsIn(
    { connections, enabledConnectors }: Pick<Patch, 'connections' | 'enabledConnectors'>,
    present?: readonly string[],
  ): FieldErrorSchema[] {
    return [
      ...bindingErrors(this.services.connections, connections),
      ...connectorConfigurationErrors(this.services.connections, enabledConnectors, present),
    ];
  }

  async #check(selection: ResourceSelectionSchema): Promise<void> {
    const refusal = (detail: string) => new Refusal('AGENT_INVALID', detail, ['resourceSelection']);
    await this.services.library.validate(selection).catch((error) => {
      throw refusal((error instanceof Error && error.message) || 'Invalid resource selection.');
    });
    const installed = selection.plugins.length > 0 ? await this.services.plugins.inventory() : [];
    const isInstalled = (id: string) => installed.some((plugin) => plugin.id === id);
    if (!selection.plugins.every(isInstalled)) throw refusal('Choose an installed Pi package.');
    const [unknown] = bindingErrors(this.services.connections, selection.connections);
    if (unknown) throw refusal(unknown.message);
  }
}

function refuse(errors: readonly FieldErrorSchema[]): void {
  const [first] = errors;
  if (first) {
    throw new Refusal(
      'AGENT_INVALID',
      first.message,
      errors.map(({ field }) => field),
    );
  }
}

function toolsAfter(tools: string[], before: readonly string[], after: readonly string[] = before): string[] {
  const changed = BUNDLED_SKILL_IDS.filter((id) => before.includes(id) !== after.includes(id));
  return changed.reduce((tools, id) => toolsWithSkill(tools, id, after.includes(id)), tools);
}
