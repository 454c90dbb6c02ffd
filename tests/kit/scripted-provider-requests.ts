/*
 * Reads the body of a model request in any of the wire formats and brings it down to plain turns
 * and tool names. `seenMessages` finds the turns and leaves it to `words` to dig out their text.
 */
import type { WireFormat } from './scripted-provider-formats.js';

export interface SeenMessage {
  role: 'system' | 'user' | 'assistant' | 'tool';
  text: string;
}

type Json = Record<string, unknown>;
const records = (value: unknown): Json[] => (Array.isArray(value) ? value : []);

/** The words under the keys in which the wire formats keep them, joined. */
function words(value: unknown): string {
  if (typeof value === 'string') return value;
  if (Array.isArray(value)) return value.map(words).join('');
  if (typeof value !== 'object' || value === null) return '';
  const { text, content, output, result } = value as Json;
  // The first key that is present wins, even with an empty text. `{ content: [{ text: 'a' }, {
  // text: 'b' }] }` gives "ab".
  return words(text ?? content ?? output ?? result);
}

/** What a request says, whatever its wire format: the system prompt, then every turn in order. */
export function seenMessages(format: WireFormat, body: Json): SeenMessage[] {
  const seen: SeenMessage[] = [];
  const add = (role: SeenMessage['role'], value: unknown) => {
    const text = words(value);
    // Turns without words, such as a bare tool call, are left out.
    if (text) seen.push({ role, text });
  };
  add('system', body.system ?? body.instructions ?? (body.systemInstruction as Json | undefined)?.parts);
  for (const message of records(body.messages ?? body.input ?? body.contents)) {
    const role =
      message.role === 'developer' ? 'system' : message.role === 'model' ? 'assistant' : (message.role as 'user');
    // Such an item is known by its type, so this comes before the role is looked at.
    if (message.type === 'function_call_output') add('tool', message.output);
    else if (format === 'messages' || format === 'google') {
      // These two formats put tool results inside ordinary turns, so each part becomes an entry of
      // its own.
      for (const part of typeof message.content === 'string'
        ? [message.content]
        : records(message.content ?? message.parts)) {
        if (typeof part === 'string') add(role, part);
        else if (part.type === 'tool_result') add('tool', part.content);
        else if (part.functionResponse) add('tool', (part.functionResponse as Json).response);
        else add(role, part.text);
      }
    } else if (message.role) add(role, message.content);
  }
  return seen;
}

/** The names of the tools that the request offers. */
export function offeredTools(body: Json): string[] {
  return records(body.tools)
    .flatMap((tool) => (tool.functionDeclarations ? records(tool.functionDeclarations) : [tool]))
    .map((tool) => String(tool.name ?? (tool.function as Json | undefined)?.name));
}
