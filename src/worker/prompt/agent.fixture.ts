import type { AgentContext } from '../../contracts/agents/agent-context.js';

const mail = '5f0c1c52-7a57-4a0e-9d5f-5d6c3e1b7a10';
const calendar = 'c3b7e6a4-2a4b-4d8a-8f5e-0a9d1e2f3b4c';

/** For tests: an agent of a user who has set up much of what an agent can have. */
export const sampleAgent: AgentContext = {
  id: 'garden-club',
  ownership: 'user',
  revision: 4,
  cwd: '/workspace/agents/garden-club',
  new: false,
  bash: false,
  capabilityHarness: true,
  memory: {
    revision: 3,
    content: '- language: Answer in Traditional Chinese.\n- reports: 以後報告都用 HTML',
    complete: true,
    legacyImport: 'complete',
  },
  memoryWritesAllowed: true,
  resourceDirectory: '/workspace/agents/garden-club/harness-resources/3f2a',
  resources: {
    'AGENTS.md': '# Garden club\n\nYou look after the calendar and the letters of a garden club.\n',
    'skills/letters/SKILL.md': '---\nname: club-letters\ndescription: Write letters to the members.\n---\nBe warm.\n',
  },
  resourceWarnings: ['Skill "weather" is not installed any more.'],
  inputs: ['/home/ada/garden/members.csv'],
  inputWarnings: ['/home/ada/garden/plan.pdf does not exist.'],
  uploadedFiles: ['work/uploads/roses.jpg'],
  outputRules: 'One page at most, with the date of the next meeting.',
  sharedOutputDirectory: '/workspace/output',
  enabledConnectors: ['google-workspace'],
  connections: [
    { connectionId: mail, capabilities: ['gmail.read'] },
    { connectionId: calendar, capabilities: ['calendar.read'] },
  ],
  selectedConnectionIds: [calendar],
  connectionConsent: {
    scope: 'application',
    id: '0d9c2b1a-3e4f-4a5b-8c6d-7e8f9a0b1c2d',
    policyVersion: 1,
    approvedAt: '2026-10-01T08:00:00.000Z',
    destination: { provider: 'anthropic', model: 'm', api: 'anthropic-messages', baseUrl: 'https://api.example.com' },
    bindings: [{ connectionId: calendar, capabilities: ['calendar.read'] }],
    authorizations: [{ connectionId: calendar, generation: 1 }],
  },
  ontologyAccess: 'read',
  ontologyContextBlock: '[Ontology context]\nThe club meets in the old greenhouse.\n[/Ontology context]',
};
