import type {
  ResponseContractSchema,
  TransportOperationSchema,
} from '../../../contracts/connections/transport-definition.js';
import { ConnectorContractError } from '../../errors.js';
import { csv } from './csv.js';
import { parseExactly, writeExactly } from './exact-json.js';
import { memberOf } from './templates.js';
import { hasType } from './types.js';

type Field = ResponseContractSchema['fields'][number];

/** What an answer says, when it is as the operation has declared it. */
export function response({ response: { format, fields } }: TransportOperationSchema, answer: string): unknown {
  const value = parse(answer, format);
  const broken = fields.filter((field) => !everyValue(value, pathOf(field), (found) => fits(field, found)));
  if (broken.length === 0) return value;
  throw new ConnectorContractError([...new Set(broken.map(({ path, type }) => `response.${path}:${type}`))]);
}

/** The answer as it is passed on. */
export function writtenAnswer({ response: { format } }: TransportOperationSchema, value: unknown): string {
  try {
    return format === 'text' ? String(value) : writeExactly(value);
  } catch {
    throw new ConnectorContractError([`response.${format}:parse`]); // lists within lists without an end
  }
}

function parse(answer: string, format: ResponseContractSchema['format']): unknown {
  if (format === 'text') return answer;
  if (format === 'csv') return csv(answer);
  try {
    if (format === 'json') return parseExactly(answer);
    const lines = answer.split(/\r?\n/).filter((line) => line.trim() !== '');
    return lines.map(parseExactly);
  } catch {
    throw new ConnectorContractError([`response.${format}:parse`]); // the parser's own words quote the answer
  }
}

const pathOf = ({ path }: Field): string[] => (path === '$' ? [] : path.split('.'));

/** Whether all that a path leads to passes. "*" leads to every element of a list, and from anything else to one missing value. */
function everyValue(value: unknown, path: readonly string[], passes: (found: unknown) => boolean, at = 0): boolean {
  const name = path[at];
  if (name === undefined) return passes(value);
  if (name !== '*') return everyValue(memberOf(value, name), path, passes, at + 1);
  return Array.isArray(value)
    ? value.every((element) => everyValue(element, path, passes, at + 1))
    : everyValue(undefined, path, passes, at + 1);
}

const fits = ({ type, required }: Field, value: unknown): boolean =>
  value === undefined ? !required : hasType(value, type);
