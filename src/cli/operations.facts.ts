import { registry } from '../contracts/families.js';

const operations = [...registry.operations];

/** For how many milliseconds the application may be silent, where that is longer than usual. */
export const patience = operations.flatMap(([id, { patience }]) =>
  patience ? [[id, patience] as [string, number]] : [],
);

/** The operations whose input holds a secret. */
export const secrets: string[] = operations.flatMap(([id, { secret }]) => (secret ? [id] : []));
