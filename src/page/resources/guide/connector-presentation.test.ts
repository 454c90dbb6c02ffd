import { expect, test } from 'vitest';
import type { ConnectorDefinitionSchema } from '../../../contracts/connections/drafts.js';
import { connectorPresentation } from './connector-presentation.js';

const present = (definition: object) => connectorPresentation(definition as ConnectorDefinitionSchema);
const operations = [
  { description: 'List issues', resource: 'issues', access: 'read' },
  { description: 'Comment', resource: 'comment', access: 'write' },
  { description: 'Read one', resource: 'issue', access: 'read' },
];
const capabilities = ['connector.read', 'connector.write'];
const github = { transport: 'gh-rest', operations };
const auth = { kind: 'env', instructions: 'Run it once.' };

test.each([
  [github, 'List issues. Comment. Read one Target is chosen per task.'],
  [{ ...github, task: 'Triage', repository: 'north/app' }, 'Triage Restricted to north/app.'],
  [{ transport: 'api', auth, operations }, 'List issues. Comment. Read one'],
  [{ transport: 'api', auth, operations, description: 'Our tracker' }, 'Our tracker'],
])('%j is described as "%s"', (definition, description) => {
  expect(present(definition)).toMatchObject({ description, capabilities });
});

test('the settings name the way to the service, and how to sign in', () => {
  const settingsOf = (definition: object) =>
    present({ auth, operations, ...definition }).settings.map(({ label, value }) => `${label}: ${value}`);
  const command = { transport: 'cli', executable: '/usr/bin/tracker' };
  expect(settingsOf(command)).toEqual([
    'Transport: CLI',
    'Command: /usr/bin/tracker',
    'Auth command: Use the authentication instructions',
    'Authentication: env',
  ]);
  expect(settingsOf({ ...command, auth: { ...auth, command: ['tracker', 'login'] } })).toContain(
    'Auth command: tracker login',
  );
  expect(settingsOf({ transport: 'api', baseUrl: 'https://api.example' })).toEqual([
    'Transport: API',
    'Base URL: https://api.example',
    'Authentication: env',
  ]);
});
