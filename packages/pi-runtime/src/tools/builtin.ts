import type { SessionTools, Tool, ToolResult } from '../types.js';
import { defineTool } from './define.js';

/** The part of JSON Schema in which this package's own tools describe their arguments. */
type Field = { readonly description?: string } & (
  | { readonly type: 'string' | 'boolean' }
  | { readonly type: 'number' | 'integer'; readonly minimum?: number }
  | { readonly type: 'array'; readonly items: Field; readonly minItems?: number }
  | ObjectField
);
type ObjectField = {
  readonly type: 'object';
  readonly properties: Readonly<Record<string, Field>>;
  readonly required: readonly string[];
  readonly additionalProperties: false;
};

type ValueOf<F> = F extends { type: 'string' }
  ? string
  : F extends { type: 'boolean' }
    ? boolean
    : F extends { type: 'number' | 'integer' }
      ? number
      : F extends { type: 'array'; items: infer Item }
        ? ValueOf<Item>[]
        : F extends { type: 'object'; properties: infer Fields; required: readonly (infer Required)[] }
          ? { [Name in keyof Fields & Required]: ValueOf<Fields[Name]> } & {
              [Name in Exclude<keyof Fields, Required>]?: ValueOf<Fields[Name]>;
            }
          : never;

interface Builtin<Schema extends ObjectField> extends Omit<Tool, 'parameters' | 'execute'> {
  readonly parameters: Schema;
  run(args: ValueOf<Schema>, signal?: AbortSignal, others?: SessionTools): Promise<ToolResult>;
}

/** A tool whose arguments have the types of its schema; the session lets no others through. */
export function builtinTool<const Schema extends ObjectField>({ run, ...tool }: Builtin<Schema>): Tool {
  return defineTool({
    ...tool,
    async execute(_callId, args, signal, others) {
      signal?.throwIfAborted();
      return run(args as ValueOf<Schema>, signal, others);
    },
  });
}

export function textResult(text: string, details?: unknown): ToolResult {
  return { content: [{ type: 'text', text }], details };
}
