import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentState } from './agent-state.js';

type HistoryEntry = NonNullable<AgentRecordSchema['improvementHistory']>[number];

export interface Change extends Pick<HistoryEntry, 'id' | 'action'> {
  /** The commit of the new version. */
  readonly commit: string;
  /** The change that the new version comes from. */
  readonly activeId: string | null;
  /** Whether the agent takes its texts from its folder, as one does that was never improved. */
  readonly usesFolder: boolean;
}

/** The agent as another of its versions, with a note of how it came to that. */
export function changedAgent(
  agent: AgentRecordSchema,
  { config, resources }: AgentState,
  { id, action, commit, activeId, usesFolder }: Change,
): AgentRecordSchema {
  const { codemode: _codemode, harnessResources: _harnessResources, ...kept } = agent;
  const at = new Date().toISOString();
  const revision = agent.revision + 1;
  return {
    ...kept,
    ...config,
    ...(!usesFolder && { harnessResources: Object.fromEntries(resources) }),
    harnessCommit: commit,
    activeImprovementId: activeId,
    improvementHistory: [...(agent.improvementHistory ?? []), { id, action, commit, at, revision }],
    // The user agreed to this model only.
    ...(config.tier !== agent.tier && { connectionConsent: null }),
    revision,
    updatedAt: at,
  };
}
