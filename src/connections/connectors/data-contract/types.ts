import type { ResponseContractSchema } from '../../../contracts/connections/transport-definition.js';
import { isRecord } from '../../../contracts/json.js';

type DeclaredType = ResponseContractSchema['fields'][number]['type'];

const tests: Readonly<Record<DeclaredType, (value: unknown) => boolean>> = {
  string: (value) => typeof value === 'string',
  number: (value) => typeof value === 'number' || typeof value === 'bigint',
  integer: Number.isSafeInteger,
  boolean: (value) => typeof value === 'boolean',
  null: (value) => value === null,
  array: Array.isArray,
  object: isRecord,
};

export const hasType = (value: unknown, type: DeclaredType): boolean => tests[type](value);
