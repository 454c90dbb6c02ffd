import { registry } from '../contracts/families.js';

/** What the user reads while an agent asks for an operation, after it was done, and after it failed. */
export const operationLabels = [...registry.operations].flatMap(([id, { labels }]) =>
  labels ? [[id, labels] as [string, typeof labels]] : [],
);
