import type { ResponseContractSchema } from '../../../contracts/connections/transport-definition.js';
import { isRecord } from '../../../contracts/json.js';
import { ExactNumber } from './exact-json.js';

type DeclaredType = ResponseContractSchema['fields'][number]['type'];

const tests: Readonly<Record<DeclaredType, (value: unknown) => boolean>> = {
  string: (value) => typeof value === 'string',
  number: (value) => typeof value === 'number' || value instanceof ExactNumber,
  integer: Number.isSafeInteger,
  boolean: (value) => typeof value === 'boolean',
  null: (value) => value === null,
  array: Array.isArray,
  object: (value) => isRecord(value) && !(value instanceof ExactNumber),
};

export const hasType = (value: unknown, type: DeclaredType): boolean => tests[type](value);
