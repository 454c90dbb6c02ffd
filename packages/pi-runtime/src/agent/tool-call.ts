import type { Model, SessionTools, ToolCallPart, ToolResult } from '../types.js';
import { untilStopped } from '../until-stopped.js';
import { cutText } from './cut-text.js';
import { fitArguments } from './tool-arguments.js';

/** No model makes use of more, and the conversation keeps every character. */
const MAX_TEXT = 400_000;

/** Runs one call. Whatever goes wrong is a result too: the model reads it and goes on. */
export async function runToolCall(
  { id, name, arguments: args, isCut, unread }: ToolCallPart,
  session: SessionTools,
  { contextWindow }: Model,
  signal: AbortSignal,
): Promise<ToolResult & { isError: boolean }> {
  // A fifth of the window: beside a summary there must be room for it, or the model would call for it for ever.
  const limit = Math.min(MAX_TEXT, Math.floor(contextWindow * 0.8));
  try {
    signal.throwIfAborted();
    const tool = session.all.find((candidate) => candidate.name === name);
    if (!tool) throw new Error(`There is no tool "${name}". ${offer(session.all)}`);
    if (isCut) throw new Error(CUT);
    if (unread !== undefined) throw new Error(`${UNREAD}${unread && ` They were: ${unread}`}`);
    const running = Promise.resolve(tool.execute(id, fitArguments(tool, args), signal, session));
    const result = await untilStopped(running, signal);
    if (!isResult(result)) throw new Error(`The tool "${name}" has run, but what it answered is not a result.`);
    const content = result.content.map((part) =>
      part.type === 'text' ? { ...part, text: cutText(part.text, limit) } : part,
    );
    return { ...result, content, isError: result.isError ?? false };
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error);
    return { content: [{ type: 'text', text: cutText(text, limit) }], isError: true };
  }
}

const CUT =
  'Nothing was done: your answer reached its output limit in the middle of this call. Write less at once. Begin a long file with a part of it, and add the rest with further calls.';

const UNREAD =
  'Nothing was done: the arguments of a call are one JSON object, without anything around it. Make the call again.';

const offer = (tools: SessionTools['all']): string =>
  tools.length > 0 ? `You can call: ${tools.map((tool) => tool.name).join(', ')}.` : 'You have none in this session.';

function isResult(value: unknown): value is ToolResult {
  const { content } = (value ?? {}) as Partial<ToolResult>;
  return (
    Array.isArray(content) &&
    content.every((part) =>
      part?.type === 'image'
        ? typeof part.data === 'string' && typeof part.mimeType === 'string'
        : part?.type === 'text' && typeof part.text === 'string',
    )
  );
}
