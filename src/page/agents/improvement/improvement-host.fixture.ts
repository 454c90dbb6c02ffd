import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import type { Improvement, ImprovementDetails } from './improvement-history.js';
import type { Review } from './review-desk.js';

export const agentId = 'network-query';
const commit = (digit: string) => digit.repeat(40);
const idOf = (count: number) => `00000000-0000-4000-8000-${`${count}`.padStart(12, '0')}`;

export const review: Review = {
  agentId,
  mutated: true,
  summary: 'Counts uplinks twice before it reports them.',
  regime: { name: 'stable', pass_rate: 0.666 } as unknown as Review['regime'],
  plan: {} as Review['plan'],
  signals: {},
  reports: [],
  verdict: { accept: false, rollback: false, reason: 'unverified_static_change' },
  scoreboardBefore: {} as Review['scoreboardBefore'],
  scoreboardAfter: {} as Review['scoreboardAfter'],
  changedResources: ['AGENTS.md'],
  improvement: null,
  applied: null,
};

/** A host with changes of one agent, which can be applied and taken back. */
export class ImprovementHost extends FakeHost {
  improvements: Improvement[] = [];
  details: ImprovementDetails = {
    fields: [{ field: 'tier', before: null, after: 'high' }],
    resources: [
      { path: 'AGENTS.md', before: 'Count uplinks.\nRest.\n', after: 'Count uplinks twice.\nRest.\n' },
      { path: 'skills/old/SKILL.md', before: '---\nname: old\ndescription: x\n---\nOld way.', after: null },
    ],
    trialPrompt: 'Count the uplinks of the north campus.',
  };
  readonly trials = new Map<string, string>();

  constructor() {
    super();
    this.answers['agents.improvements.list'] = ({ offset = 0 }) => {
      const found = this.improvements.slice(offset, offset + 1);
      const isLast = offset + 1 >= this.improvements.length;
      const improvements = found.map((entry) => ({ ...entry, currentRevision: this.#agent.revision }));
      return { improvements, nextOffset: isLast ? null : offset + 1, complete: isLast };
    };
    this.answers['agents.improvements.inspect'] = ({ offset = 0 }) => {
      const text = JSON.stringify(this.details);
      const content = text.slice(offset, offset + 200);
      const next = offset + content.length;
      const isLast = next >= text.length;
      return { content, sha256: 'a'.repeat(64), nextOffset: isLast ? null : next, complete: isLast };
    };
    this.answers['agents.improvements.apply'] = ({ improvementId }) => this.#change(improvementId, 'applied');
    this.answers['agents.improvements.rollback'] = ({ improvementId }) => this.#change(improvementId, 'rolled-back');
    this.answers['agents.improvements.restore'] = ({ commit: restoredCommit }) => {
      this.#change(undefined, 'applied');
      return { agentId, revision: this.#agent.revision, commit: commit('f'), restoredCommit };
    };
    this.answers['agents.improvements.evolve'] = () => {
      this.propose(review.summary);
      return review;
    };
    this.answers['execution.status'] = ({ executionId = '' }) => {
      const status = this.trials.get(executionId);
      return (status ? { id: executionId, status } : refusal('EXECUTION_NOT_FOUND', 'execution.status')) as never;
    };
  }

  get #agent() {
    const agent = this.agents.find(({ id }) => id === agentId);
    if (!agent) throw new Error('The agent is gone.');
    return agent;
  }

  /** A change that nobody has applied yet. */
  propose(summary: string, fields: Partial<Improvement> = {}): void {
    this.improvements.unshift({
      ...{ id: idOf(this.improvements.length + 1), agentId, summary, createdAt: '2026-05-14T08:00:10.000Z' },
      ...{ status: 'prepared', active: false, baseRevision: 1, currentRevision: this.#agent.revision },
      ...{ changedFields: ['tier'], changedResources: ['AGENTS.md', 'skills/old/SKILL.md'] },
      ...{ hasTrial: true, trialExecutionIds: [], appliedCommit: null, beforeCommit: null },
      ...fields,
    });
  }

  #change(id: string | undefined, status: Improvement['status']): Improvement {
    const isActive = status === 'applied';
    this.improvements = this.improvements.map((entry) => {
      if (entry.id === id) {
        const commits = { appliedCommit: commit('a'), beforeCommit: this.#isFirst(entry) ? commit('b') : null };
        return { ...entry, ...commits, status, active: isActive };
      }
      return entry.active ? { ...entry, status: 'superseded', active: false } : entry;
    });
    this.agents = this.agents.map((agent) =>
      agent.id === agentId ? { ...agent, revision: agent.revision + 1 } : agent,
    );
    this.send('onAgentStateChanged', { workspaceDirectory: null, agentId, kind: 'changed' });
    return this.improvements.find((entry) => entry.id === id) as Improvement;
  }

  #isFirst = (entry: Improvement): boolean => entry === this.improvements.at(-1);
}
