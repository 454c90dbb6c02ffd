import type { openTestHost } from '../../host/host.fixture.js';

type Host = Awaited<ReturnType<typeof openTestHost>>;

/** A connector whose command says what it is given. It needs no sign-in. */
export const echo = {
  id: 'echo',
  label: 'Echo',
  transport: 'cli',
  executable: '/bin/echo',
  auth: { kind: 'none', instructions: '' },
  operations: [
    {
      ...{ id: 'say', description: 'Say it', access: 'read', argv: ['{{text}}'] },
      parameters: [{ name: 'text', type: 'string', required: true, description: '' }],
      response: { format: 'text', fields: [] },
    },
  ],
};

/** The definition as it stands now, made to work by the user. */
export async function activate({ data }: Host, definition: { id: string }, expectedRevision = 0) {
  const { revision, hash } = await data('connectors.save', { definition, expectedRevision });
  return data('connectors.activate', { id: definition.id, expectedRevision: revision, hash, confirm: true });
}

/** An account of that connector which all agents may use. */
export async function openEchoAccount(host: Host, expectedRevision = 0): Promise<string> {
  await activate(host, echo, expectedRevision);
  const capabilities = ['connector.read'];
  const request = { connectorId: echo.id, agentId: 'dar-idovad', capabilities };
  const { connection } = await host.data('connections.connect', request);
  const { id, revision } = connection;
  await host.data('connections.access.approve', { id, expectedRevision: revision, capabilities, confirm: true });
  return id;
}
