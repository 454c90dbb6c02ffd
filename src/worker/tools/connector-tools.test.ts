import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { accountTools } from '../agent-tools.js';
import { callTool } from './agent.fixture.js';
import { connectorOperations } from './connector-operations.facts.js';

const [first, second] = ['00000000-0000-4000-8000-000000000001', '00000000-0000-4000-8000-000000000002'] as const;

/** The tools for accounts with these capabilities, and what they ask of the host. */
async function toolsFor(accounts: Record<string, string[]>, selectedConnectionIds?: string[]) {
  const sent: unknown[] = [];
  const connections = Object.entries(accounts).map(([connectionId, capabilities]) => ({ connectionId, capabilities }));
  const invokeOperation = async (_callId: string, request: unknown) => {
    sent.push(request);
    return { ok: true as const, data: 'done' };
  };
  const tools = await accountTools({ connections, selectedConnectionIds } as AgentContext, { invokeOperation });
  const idsOf = (name: string) => {
    const { parameters } = tools.find((tool) => tool.name === name) ?? {};
    return (parameters as { properties: { id: { enum: string[] } } } | undefined)?.properties.id.enum;
  };
  return { tools, names: tools.map(({ name }) => name), sent, idsOf };
}

test('there is a tool for each thing that an account of the task can do', async () => {
  const gmail = ['google_gmail_search', 'google_gmail_message', 'google_gmail_thread', 'google_result'];
  const database = ['schemas', 'describe', 'query', 'result', 'cancel'].map((name) => `database_${name}`);
  const connector = ['connector_read', 'connector_prepare_change', 'connector_result'];
  expect((await toolsFor({ [first]: ['gmail.read'] })).names).toEqual(gmail);
  expect((await toolsFor({ [first]: ['connector.write', 'connector.read'] })).names).toEqual(connector);
  expect((await toolsFor({ [first]: ['mail.send', 'unknown'] })).names).toEqual(['mail_prepare']);
  const both = await toolsFor({ [first]: ['database.read'], [second]: ['database.read', 'mail.read'] });
  expect(both.names).toEqual(['mail_folders', 'mail_search', 'mail_message', ...database]);
  expect([both.idsOf('database_query'), both.idsOf('mail_search')]).toEqual([[first, second], [second]]);
  const narrowed = await toolsFor({ [first]: ['database.read'], [second]: ['mail.send'] }, [first]);
  expect(narrowed.names).toEqual(database);
  const operations = new Map(connectorOperations);
  expect(['google_drive_content', 'mail_folders', 'render_ui'].map((name) => operations.get(name))).toEqual([
    ...['connections.read', 'mail.folders', undefined],
  ]);
});

test('a call asks the host for exactly this account, and what does not fit is not sent', async () => {
  const { tools, sent } = await toolsFor({ [first]: ['connector.read', 'connector.write', 'gmail.read'] });
  const read = { id: first, operation: 'items', parameters: { count: 2 } };
  expect(await callTool(tools, 'connector_read', read)).toBe('{"ok":true,"data":"done"}');
  await callTool(tools, 'google_gmail_search', { id: first });
  for (const wrong of [{ ...read, id: second }, { ...read, action: 'gmail.search' }, { id: first }]) {
    await expect(callTool(tools, 'connector_read', wrong)).rejects.toThrow();
  }
  expect(sent).toEqual([
    { operation: 'connections.read', input: { ...read, action: 'connector.read' } },
    { operation: 'connections.read', input: { id: first, action: 'gmail.search', query: '', limit: 10 } },
  ]);
});
