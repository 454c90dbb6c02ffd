import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { sha256 } from '../../kernel/json.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type Proposal, proposalSummary } from './proposal.js';

export interface ProposalDocument {
  readonly text: string;
  readonly sha256: string;
}

/** All there is to know of a change, as a text that is read in many small pages. The latest one is kept for the next page. */
export class ProposalDocuments {
  #latest: { agent: AgentRecordSchema; proposal: Proposal; document: ProposalDocument } | undefined;

  async of(agent: AgentRecordSchema, proposal: Proposal): Promise<ProposalDocument> {
    const latest = this.#latest;
    if (latest?.agent === agent && latest.proposal === proposal) return latest.document;
    const text = await documentText(agent, proposal);
    const document = { text, sha256: sha256(text) };
    this.#latest = { agent, proposal, document };
    return document;
  }
}

async function documentText(agent: AgentRecordSchema, proposal: Proposal): Promise<string> {
  const { beforeCommit, afterCommit, changedFields, changedResources, trialPrompt, reason, summary } = proposal;
  const revisions = new AgentGitRevisions(agent.directory);
  const before = await revisions.read(beforeCommit);
  const after = await revisions.read(afterCommit);
  return JSON.stringify({
    ...proposalSummary(agent, proposal),
    trialPrompt,
    reason: reason ?? summary,
    commits: { before: beforeCommit, after: afterCommit },
    fields: changedFields.map((field) => ({ field, before: before.config[field], after: after.config[field] })),
    resources: changedResources.map((path) => ({
      path,
      before: before.resources.get(path) ?? null,
      after: after.resources.get(path) ?? null,
    })),
  });
}
