import { z } from 'zod';
import { readJson } from '../json.js';
import type { Tool } from '../types.js';

interface Schema {
  readonly type?: unknown;
  readonly properties?: Readonly<Record<string, Schema>>;
  readonly required?: readonly string[];
}

const checks = new WeakMap<Tool, z.ZodType>();

/** Gives the arguments as the tool expects them, or throws in words from which the model can correct its call. */
export function fitArguments(tool: Tool, args: Record<string, unknown>): Record<string, unknown> {
  const fitted = fit(tool.parameters, args);
  if (tool.checksArguments) return fitted as Record<string, unknown>;
  const check = checks.get(tool) ?? checkOf(tool.parameters);
  checks.set(tool, check);
  const { error } = check.safeParse(fitted);
  if (error) throw new Error(`The arguments do not fit the tool "${tool.name}".\n${z.prettifyError(error)}`);
  return fitted as Record<string, unknown>;
}

function checkOf(parameters: Tool['parameters']): z.ZodType {
  try {
    return z.fromJSONSchema(parameters);
  } catch {
    return z.unknown(); // a schema beyond this library: the tool looks at its arguments itself
  }
}

/** Some models write numbers, flags and lists as text, and null for what they leave out. */
function fit(schema: Schema, input: unknown): unknown {
  const value = typeof input === 'string' && isPlain(schema) && schema.type !== 'string' ? readJson(input) : input;
  if (typeof value !== 'object' || value === null || Array.isArray(value) || !schema.properties) return value ?? input;
  const { properties, required = [] } = schema;
  const fields = Object.entries(value).flatMap(([name, field]) => {
    const own = Object.hasOwn(properties, name) ? properties[name] : undefined;
    if (!own) return [[name, field]];
    return field === null && isPlain(own) && !required.includes(name) ? [] : [[name, fit(own, field)]];
  });
  return Object.fromEntries(fields);
}

const isPlain = ({ type }: Schema) => typeof type === 'string' && type !== 'null';
