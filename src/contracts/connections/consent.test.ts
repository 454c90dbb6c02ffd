import { expect, test } from 'vitest';
import { ConnectionConsentSchema, ModelDestinationSchema, permitsConnectionData, sameDestination } from './consent.js';

const [A, B] = ['00000000-0000-4000-8000-00000000000a', '00000000-0000-4000-8000-00000000000b'];
const destination = { provider: 'openai', model: 'm', api: 'responses', baseUrl: 'https://api.example.com/v1' };
const consent: ConnectionConsentSchema = {
  id: A,
  policyVersion: 1,
  approvedAt: '2026-01-02T03:04:05.678Z',
  destination,
  bindings: [{ connectionId: A, capabilities: ['gmail.read', 'drive.read'] }],
  authorizations: [{ connectionId: A, generation: 3 }],
};
const mail = [{ connectionId: A, capabilities: ['mail.read'] }];

test.each([
  ['https://api.example.com', true],
  ['https://api.example.com/v1?#', true],
  ['http://api.example.com', false],
  ['https://me@api.example.com', false],
  ['https://:secret@api.example.com', false],
  ['https://api.example.com/?key=1', false],
  ['https://api.example.com/#a', false],
  ['api.example.com', false],
])('data may go to %s: %s', (baseUrl, valid) => {
  const parse = () => ModelDestinationSchema.parse({ ...destination, baseUrl });
  if (valid) parse();
  else expect(parse).toThrow('A fixed HTTPS model endpoint without embedded credentials is required');
});

test.each<[object, boolean]>([
  [{ baseUrl: 'HTTPS://API.Example.com:443/v1' }, true],
  [{ baseUrl: 'https://api.example.com/V1' }, false],
  [{ model: 'M' }, false],
  [{ api: 'completions' }, false],
])('a destination with %j is the same: %s', (change, same) => {
  expect(sameDestination(destination, { ...destination, ...change })).toBe(same);
});

test.each<[string, object, boolean]>([
  ['of an agent', {}, true],
  ['for mail, which was not reviewed', { bindings: mail }, false],
  ['for mail of the whole application', { bindings: mail, scope: 'application' }, true],
  ['for no account', { bindings: [], authorizations: [] }, false],
  ['with an account too many', { bindings: [...consent.bindings, { ...mail[0], connectionId: B }] }, false],
  ['for another account', { authorizations: [{ connectionId: B, generation: 3 }] }, false],
  [
    'with two sign-ins of one account',
    { authorizations: [3, 4].map((generation) => ({ connectionId: A, generation })) },
    false,
  ],
  ['in local time', { approvedAt: '2026-01-02T03:04:05+01:00' }, false],
])('a consent %s is valid: %s', (_, change, valid) => {
  expect(ConnectionConsentSchema.safeParse({ ...consent, ...change }).success).toBe(valid);
});

const request = {
  consent,
  destination,
  bindings: [{ connectionId: A, capabilities: ['drive.read', 'gmail.read'] }],
  connectionId: A,
  capabilityId: 'gmail.read',
  authorizationGeneration: 3,
};
test.each<[string, Partial<Parameters<typeof permitsConnectionData>[0]>, boolean]>([
  ['as approved', {}, true],
  ['without a consent', { consent: null }, false],
  ['with a damaged consent', { consent: { ...consent, id: 'x' } }, false],
  ['with a damaged destination', { destination: { ...destination, baseUrl: 'x' } }, false],
  ['to another model', { destination: { ...destination, model: 'n' } }, false],
  ['after another sign-in', { authorizationGeneration: 4 }, false],
  ['with a new account', { bindings: [...request.bindings, { connectionId: B, capabilities: ['gmail.read'] }] }, false],
  ['with a capability less', { bindings: [{ connectionId: A, capabilities: ['gmail.read'] }] }, false],
  ['of another capability', { capabilityId: 'calendar.read' }, false],
  ['of another account', { connectionId: B }, false],
  [
    'of mail, approved for the application',
    { consent: { ...consent, scope: 'application', bindings: mail }, bindings: mail, capabilityId: 'mail.read' },
    true,
  ],
])('data may go %s: %s', (_, change, permitted) => {
  expect(permitsConnectionData({ ...request, ...change })).toBe(permitted);
});
