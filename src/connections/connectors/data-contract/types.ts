import type { ResponseContractSchema } from '../../../contracts/connections/transport-definition.js';

type DeclaredType = ResponseContractSchema['fields'][number]['type'];

const tests: Readonly<Record<DeclaredType, (value: unknown) => boolean>> = {
  string: (value) => typeof value === 'string',
  number: (value) => typeof value === 'number' || typeof value === 'bigint',
  integer: Number.isSafeInteger,
  boolean: (value) => typeof value === 'boolean',
  null: (value) => value === null,
  array: Array.isArray,
  object: (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
};

export const hasType = (value: unknown, type: DeclaredType): boolean => tests[type](value);
