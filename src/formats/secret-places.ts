/** What no agent reads in the data folder: keys, sign-ins, passwords, and the window's own browser profile. */
export const secretPlaces = [
  'pi',
  '.env',
  'provider-keys.enc',
  'desktop-lock.json',
  'connector-secrets',
  'connection-credentials',
  'skill-credentials',
  'browser',
];
