import type { ConnectorParametersSchema } from '../../../contracts/connections/transport-definition.js';
import { placeholder, placeholders } from '../../../contracts/connections/transport-rules.js';
import { ConnectorContractError } from '../../errors.js';
import { ExactNumber, writeExactly } from './exact-json.js';

type Scalar = string | number | ExactNumber | boolean;

export interface TemplateValues {
  readonly parameters: ConnectorParametersSchema;
  /** What a write has answered, for the placeholders that begin with "result.". */
  readonly result?: unknown;
}

/** The value at a path such as "items.0.id", or undefined. "$" is the whole value. */
export const lookup = (value: unknown, path: string): unknown =>
  path === '$' ? value : path.split('.').reduce(memberOf, value);

/** Only what the answer itself holds: every object also has a "constructor", and every list a "length". */
export function memberOf(value: unknown, name: string): unknown {
  if (Array.isArray(value)) return /^(0|[1-9]\d*)$/.test(name) ? value[Number(name)] : undefined;
  return typeof value === 'object' && value !== null && Object.hasOwn(value, name)
    ? (value as Readonly<Record<string, unknown>>)[name]
    : undefined;
}

/** The template with the values in place. Nothing in them is a placeholder again. */
export const render = (template: string, values: TemplateValues, { encode = false } = {}): string =>
  template.replace(placeholder, (_, key: string) => {
    const text = String(scalarOf(key, values));
    return encode ? encodeURIComponent(text.replace(/\p{Surrogate}/gu, '\ufffd')) : text;
  });

/** Like `render`, but a template that is nothing but a placeholder gives the value with its type. */
export function renderValue(template: string, values: TemplateValues): Scalar {
  const [key] = placeholders(template);
  return template === `{{${key}}}` && key !== undefined ? scalarOf(key, values) : render(template, values);
}

const isScalar = (value: unknown): value is Scalar =>
  ['string', 'number', 'boolean'].includes(typeof value) || value instanceof ExactNumber;

/** Whether both are written alike, with every digit. A service that keeps "5" for 5 has not kept what it was sent. */
export const isSame = (value: unknown, expected: Scalar): boolean =>
  isScalar(value) && writeExactly(value) === writeExactly(expected);

function scalarOf(key: string, { parameters, result }: TemplateValues): Scalar {
  const value = key.startsWith('result.') ? lookup(result, key.slice('result.'.length)) : memberOf(parameters, key);
  if (isScalar(value)) return value;
  throw new ConnectorContractError([`template.${key}`]);
}
