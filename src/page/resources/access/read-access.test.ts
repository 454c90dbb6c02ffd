import { expect, test } from 'vitest';
import { ConnectionsHost, capability } from '../connections/connections-host.fixture.js';
import { canAllow, firstTicked, readAccess } from './read-access.js';

const read = capability('mail.read', 'Read');
const send = capability('mail.send', 'Send');
const unsent = capability('mail.send', 'Send', ['mail.send']);
const signedOut = { ...read, status: 'needs-login' } as const;

test.each([
  { about: 'all of it', capabilities: [read, send], ticked: ['mail.read', 'mail.send'], can: true },
  {
    about: 'what the place prefers',
    capabilities: [send, read],
    preferred: ['mail.read', 'x'],
    ticked: ['mail.read'],
    can: true,
  },
  { about: 'what the sign-in allows', capabilities: [read, unsent], ticked: ['mail.read'], can: true },
  { about: 'nothing without one', capabilities: [unsent], ticked: [], can: false },
  { about: 'what cannot be allowed now', capabilities: [signedOut], ticked: ['mail.read'], can: false },
  { about: 'what is allowed', capabilities: [read, send], isAllowed: true, ticked: ['mail.read'], can: true },
])('at first, $about is ticked', async ({ capabilities, preferred, isAllowed, ticked, can }) => {
  const host = new ConnectionsHost();
  host.capabilities = capabilities;
  const { id } = host.add();
  if (isAllowed) host.allowed.add(id);
  const access = await readAccess(host.api, id, new AbortController().signal);
  expect(firstTicked(access, preferred)).toEqual(ticked);
  expect(canAllow(access)).toBe(can);
});
