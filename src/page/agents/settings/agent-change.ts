import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { Input } from '../../shared/operations.js';
import type { SettingChange } from '../../shared/settings/save-changes.js';

/** What a section wants to have changed of the agent, as the user has seen it. */
export const agentChange = (
  { id, revision }: AgentRecordSchema,
  patch: Input<'agents.update'>['patch'],
): SettingChange => ({ operation: 'agents.update', input: { agentId: id, expectedRevision: revision, patch } });
