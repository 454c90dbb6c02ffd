/** What no agent reads in the data folder: keys, sign-ins (that of the device tool too), passwords, the window's profile, the proof of who answers. */
export const secretPlaces = [
  'pi',
  '.env',
  'provider-keys.enc',
  'desktop-lock.json',
  'connector-secrets',
  'connection-credentials',
  'skill-credentials',
  'browser',
  'vopra',
  'endpoint-key',
];
