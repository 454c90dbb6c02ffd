import { randomUUID } from 'node:crypto';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import type { ExecutionStartSchema } from '../../contracts/executions/execution.js';
import type {
  ImprovementChangeSchema,
  ImprovementHistorySchema,
  ImprovementInspectSchema,
  ImprovementListSchema,
  ImprovementPrepareSchema,
  ImprovementRestoreSchema,
  ImprovementSelectSchema,
  ImprovementSummarySchema,
} from '../../contracts/improvement/improvement.js';
import { wayBackFrom } from '../../contracts/improvement/way-back.js';
import { Refusal } from '../../contracts/operation.js';
import { sha256 } from '../../kernel/json.js';
import { listPage, textPage } from '../../kernel/pages.js';
import type { ImprovableAgents } from '../improvable-agents.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, changesBetween, stateDigest } from './agent-state.js';
import { assertSource, type ImprovementSource, revisionOf } from './improvement-source.js';
import { type ImprovementServices, type Parts, stateOf } from './parts.js';
import { placeOf, proposalSummary } from './proposal.js';
import { ProposalDocuments } from './proposal-document.js';
import { InlineRecord, isDamaged, ProposalStore } from './proposal-store.js';
import { proposedState, requireImprovable } from './proposed-state.js';
import { type Restored, restoreVersion } from './restoration.js';
import { recordTrial, trialStart } from './trial.js';
import { changeVersion } from './version-change.js';

interface Page {
  content: string;
  sha256: string;
  nextOffset: number | null;
  complete: boolean;
}

/** Changes of agents that the user looks at before they count, and the versions that have come of them. */
export class AgentImprovements implements ImprovableAgents {
  readonly #parts: Parts;
  readonly #documents = new ProposalDocuments();

  constructor(services: ImprovementServices) {
    this.#parts = { ...services, proposals: new ProposalStore() };
  }

  read(agentId: string, expectedRevision?: number): Promise<{ agent: AgentRecordSchema; state: AgentState }> {
    return this.#parts.agents.access(agentId, { expectedRevision }, async (agent) => {
      this.#parts.marks.admit('evolvedFiles', agentId);
      return { agent, state: await stateOf(this.#parts, agent) };
    });
  }

  async prepare(request: ImprovementPrepareSchema, source?: ImprovementSource): Promise<ImprovementSummarySchema> {
    const { agentId, expectedRevision, patch = {}, summary, reason = summary, trialPrompt = null } = request;
    if ('connections' in patch) {
      const detail = 'Account grants and connection selection are not improvement settings.';
      throw new Refusal('AGENT_PROTECTED', detail);
    }
    if (wayBackFrom(summary)) throw invalid('Only the application itself keeps ways back. Say what the change does.');
    return this.#parts.agents.access(agentId, revisionOf(expectedRevision, source), async (agent) => {
      assertSource(agent, source);
      this.#parts.marks.admit('proposal', agentId);
      requireImprovable(agent, patch);
      const before = await stateOf(this.#parts, agent);
      const beforeHash = stateDigest(before);
      if (source && source.fingerprint !== beforeHash) {
        throw conflict(
          agent.revision === expectedRevision
            ? 'Agent resources changed while the model was working. Review the current files and retry; no changes were applied.'
            : 'Agent configuration changed.',
        );
      }
      const after = proposedState(agent, before, request);
      const changes = changesBetween(before, after);
      if (changes.changedFields.length + changes.changedResources.length === 0) {
        throw new Refusal('AGENT_INVALID', 'No changes to propose.');
      }
      assertSource(agent, source);
      const draft = {
        id: randomUUID(),
        agentId,
        summary,
        reason,
        createdAt: new Date().toISOString(),
        ...placeOf(agent),
        beforeHash,
        afterHash: stateDigest(after),
        ...changes,
        trialPrompt,
        trialExecutionIds: [],
      };
      return proposalSummary(agent, await this.#parts.proposals.keep(agent, draft, { before, after }));
    });
  }

  list({ agentId, offset }: ImprovementListSchema) {
    return this.#reading(agentId, async (agent, mayWrite) => {
      const proposals = await this.#parts.proposals.list(agent, mayWrite);
      const { items, ...end } = listPage(proposals, { offset, limit: 1 }, (proposal) => {
        if (isDamaged(proposal)) throw proposal;
        return proposalSummary(agent, proposal);
      });
      return { improvements: items, ...end };
    });
  }

  inspect({ agentId, improvementId, offset, expectedHash }: ImprovementInspectSchema): Promise<Page> {
    return this.#reading(agentId, async (agent, mayWrite) => {
      const proposal = await this.#parts.proposals.load(agent, improvementId, mayWrite);
      const document = await this.#documents.of(agent, proposal);
      return documentPage(document, offset, expectedHash, 'Improvement state changed; restart the read.');
    });
  }

  apply(request: ImprovementChangeSchema, source?: ImprovementSource): Promise<ImprovementSummarySchema> {
    return changeVersion(this.#parts, request, { isRollback: false, source });
  }

  rollback(request: ImprovementChangeSchema): Promise<ImprovementSummarySchema> {
    return changeVersion(this.#parts, request, { isRollback: true });
  }

  restore(request: ImprovementRestoreSchema): Promise<Restored> {
    return restoreVersion(this.#parts, request);
  }

  /** The settings that the agent would get from a suggestion or an earlier version, for whoever judges it before. */
  async settingsAfter(
    { agentId, improvementId, commit }: Partial<ImprovementSelectSchema> & { agentId: string; commit?: string },
    isRollback: boolean,
  ): Promise<AgentState['config']> {
    const revisions = new AgentGitRevisions((await this.#parts.agents.get(agentId)).directory);
    if (commit !== undefined) return (await revisions.read(commit)).config;
    if (improvementId === undefined) return {};
    const { changedFields, beforeCommit, afterCommit } = await this.#reading(agentId, (agent, mayWrite) =>
      this.#parts.proposals.load(agent, improvementId, mayWrite),
    );
    const { config } = await revisions.read(isRollback ? beforeCommit : afterCommit);
    return Object.fromEntries(changedFields.map((field) => [field, config[field]]));
  }

  /** One version with the reason for it. Its parent leads to the one before. */
  async history({ agentId, commit, offset, expectedHash }: ImprovementHistorySchema): Promise<Page> {
    const { directory, harnessCommit: head } = await this.#parts.agents.get(agentId);
    if (head === undefined) throw new Refusal('AGENT_NOT_FOUND', 'No applied Git history for this Agent.');
    const revisions = new AgentGitRevisions(directory);
    if (commit !== undefined && !(await revisions.contains(head, commit))) {
      throw conflict("Commit is not in this Agent's applied history.");
    }
    const text = JSON.stringify(await revisions.history(commit ?? head));
    return documentPage({ text, sha256: sha256(text) }, offset, expectedHash, 'History changed; restart the read.');
  }

  trial(request: ImprovementChangeSchema): Promise<ExecutionStartSchema> {
    return trialStart(this.#parts, request);
  }

  recordTrial(selection: ImprovementSelectSchema, executionId: string): Promise<void> {
    return recordTrial(this.#parts, selection, executionId);
  }

  /** Keeps nobody waiting, however much there is to read. Only records that hold their versions are rewritten, in a turn of their own. */
  async #reading<Result>(
    agentId: string,
    read: (agent: AgentRecordSchema, mayWrite: boolean) => Promise<Result>,
  ): Promise<Result> {
    try {
      return await read(await this.#parts.agents.get(agentId), false);
    } catch (error) {
      if (!(error instanceof InlineRecord)) throw error;
      return this.#parts.agents.access(agentId, {}, (agent) => read(agent, true));
    }
  }
}

const UNITS = 800;

function documentPage(
  { text, sha256 }: { readonly text: string; readonly sha256: string },
  offset: number,
  expectedHash: string | undefined,
  changed: string,
): Page {
  if (expectedHash !== undefined && expectedHash !== sha256) throw conflict(changed);
  const { content, ...end } = textPage(text, offset, { units: UNITS });
  return { content, sha256, ...end };
}
