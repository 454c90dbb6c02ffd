import type {
  ConnectorParametersSchema,
  InputFieldSchema,
  TransportOperationSchema,
} from '../../../contracts/connections/transport-definition.js';
import { ConnectorContractError } from '../../errors.js';
import { memberOf } from './templates.js';
import { hasType } from './types.js';

/** Gives the values back when the operation has declared them all, and misses none. */
export function parameters(
  { parameters: declared }: TransportOperationSchema,
  values: ConnectorParametersSchema,
): ConnectorParametersSchema {
  const unknown = Object.keys(values).filter((key) => !declared.some(({ name }) => name === key));
  const unfit = declared.filter((field) => !fits(field, memberOf(values, field.name)));
  const issues = [...unknown.map((key) => `input.${key}`), ...unfit.map(({ name, type }) => `input.${name}:${type}`)];
  if (issues.length > 0) throw new ConnectorContractError(issues);
  return values;
}

function fits({ type, required, choices }: InputFieldSchema, value: unknown): boolean {
  if (value === undefined) return !required;
  // A number this large has lost its last digits on the way here, and would name another record than the one meant.
  const isRounded = Number.isInteger(value) && !Number.isSafeInteger(value);
  return hasType(value, type) && !isRounded && (choices?.some((choice) => choice === value) ?? true);
}
