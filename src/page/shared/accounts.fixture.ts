import type { ResourceIssueSchema } from '../../contracts/agents/agent-state.js';
import type { FakeHost } from './bridge.fixture.js';
import type { Data } from './operations.js';

type Summary = Data<'connections.list'>['connections'][number];

/** Accounts of a host in memory. The test decides which of them may be used, and which an agent has. */
export class FakeAccounts {
  readonly all: Summary[] = [];
  /** By their ids. */
  readonly allowed = new Set<string>();

  constructor(private readonly host: FakeHost) {
    host.answers['connections.list'] = () => ({ connections: this.all, nextCursor: null });
    host.answers['connections.access.status'] = ({ id }) =>
      ({
        id,
        revision: 1,
        notice: '',
        active: this.allowed.has(id),
        ready: this.allowed.has(id),
        grant: null,
      }) as never;
    host.answers['connections.inspect'] = ({ id }) => ({
      connection: this.all.find((account) => account.id === id) as Summary,
      ...{ section: 'capabilities', capabilities: [], nextCursor: null },
    });
  }

  add(connectorId: string, label: string, id = `00000000-0000-4000-8000-0000000000c${this.all.length}`): string {
    const updatedAt = '2026-05-14T08:00:00.000Z';
    this.all.push({
      ...{ id, connectorId, label, updatedAt, revision: 1, enabled: true, auth: 'authorized' },
      authorizationGeneration: 0,
    });
    this.allowed.add(id);
    return id;
  }

  /** Gives these accounts to an agent, and tells what stands in their way. */
  assign(agentId: string, ids: readonly string[], others: readonly ResourceIssueSchema[] = []): void {
    const lost = ids.filter((id) => !this.allowed.has(id));
    const issues = lost.map((id): ResourceIssueSchema => {
      const account = this.all.find((each) => each.id === id);
      const message = 'Review account permissions and allow the required capabilities.';
      const issue = { id: `connection:${id}`, kind: 'connection', message, affectsSelectedAccount: true } as const;
      return { ...issue, resource: account?.label ?? id, ...(account && { connectionId: id }) };
    });
    this.host.states[agentId] = { allowedConnectionIds: [...ids], resourceIssues: [...issues, ...others] };
    this.host.send('onAgentStateChanged', { workspaceDirectory: null, agentId, kind: 'changed' });
  }
}
