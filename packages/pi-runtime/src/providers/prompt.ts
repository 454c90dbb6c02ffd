import type {
  AssistantMessage,
  Context,
  ImagePart,
  Message,
  Model,
  TextPart,
  ToolCallPart,
  ToolResultMessage,
} from '../types.js';
import type { Prompt, ProviderOptions } from './language-model.js';
import { wireCallId, wireToolName } from './wire-names.js';

type AssistantContent = Extract<Prompt[number], { role: 'assistant' }>['content'];
type UserContent = Extract<Prompt[number], { role: 'user' }>['content'];
type ToolResult = Extract<Extract<Prompt[number], { role: 'tool' }>['content'][number], { type: 'tool-result' }>;

export interface PromptRules {
  /** Else the pictures that a tool returned follow as a message of the user. */
  imagesInToolResults: boolean;
  /** Marks the end of a prefix that the provider shall cache. */
  cacheMark?: ProviderOptions;
}

/**
 * Writes a conversation in the form that the provider packages take. Providers refuse a call without its result, a
 * result without its call, and empty texts; a run that was cut off leaves such things behind, so they are mended here.
 */
export function buildPrompt(model: Model, context: Context, rules: PromptRules): Prompt {
  const prompt: Prompt = [];
  if (context.systemPrompt.trim()) prompt.push({ role: 'system', content: context.systemPrompt });
  context.messages.forEach((message, at) => {
    if (message.role === 'user') {
      const content = userContent(model, message.content);
      if (content.length > 0) prompt.push({ role: 'user', content });
    } else if (message.role === 'assistant' && message.stopReason !== 'error') {
      const content = assistantContent(model, message);
      if (content.length === 0) return;
      const calls = message.content.filter((part) => part.type === 'toolCall');
      prompt.push({ role: 'assistant', content });
      if (calls.length > 0) prompt.push(...toolMessages(model, calls, resultsAfter(context.messages, at), rules));
    }
  });
  if (rules.cacheMark) markPrefixes(prompt, rules.cacheMark);
  return prompt;
}

/** One result for each call, in the order of the calls, and after them the pictures that have no place inside. */
function toolMessages(
  model: Model,
  calls: ToolCallPart[],
  results: Map<string, ToolResultMessage>,
  { imagesInToolResults }: PromptRules,
): Prompt {
  const images: UserContent = [];
  const content = calls.map(({ id, name }): ToolResult => {
    const result = results.get(id);
    const shown = result ? visible(model, result.content) : [];
    if (!imagesInToolResults) images.push(...shown.filter((part) => part.type === 'image').map(file));
    const output = toolOutput(result, shown, imagesInToolResults);
    return { type: 'tool-result', toolCallId: wireCallId(model, id), toolName: wireToolName(name), output };
  });
  if (images.length === 0) return [{ role: 'tool', content }];
  const words = { type: 'text' as const, text: 'The pictures that the tools returned:' };
  return [
    { role: 'tool', content },
    { role: 'user', content: [words, ...images] },
  ];
}

/** Marks the system prompt, the end of the request before this one (to read it again) and the end of this one. */
function markPrefixes(prompt: Prompt, mark: ProviderOptions): void {
  const lastAnswer = prompt.findLastIndex(({ role }) => role === 'assistant');
  for (const end of [prompt.find(({ role }) => role === 'system'), prompt[lastAnswer - 1], prompt.at(-1)]) {
    if (end) end.providerOptions = mark;
  }
}

/** The results up to the next answer of the model: ids of older sessions may repeat further down. */
function resultsAfter(messages: readonly Message[], at: number): Map<string, ToolResultMessage> {
  const results = new Map<string, ToolResultMessage>();
  for (let next = at + 1; next < messages.length; next++) {
    const message = messages[next];
    if (message?.role === 'assistant') break;
    if (message?.role === 'toolResult') results.set(message.toolCallId, message);
  }
  return results;
}

function assistantContent(model: Model, message: AssistantMessage): AssistantContent {
  // Signatures, encrypted reasoning and item ids mean something to the model that made them, and only when complete.
  const own =
    message.stopReason !== 'aborted' &&
    message.provider === model.provider &&
    message.model === model.id &&
    message.api === model.api;
  const content: AssistantContent = [];
  for (const part of message.content) {
    const meta = own && part.meta ? { providerOptions: part.meta as ProviderOptions } : {};
    if (part.type === 'toolCall') {
      const call = { toolCallId: wireCallId(model, part.id), toolName: wireToolName(part.name), input: part.arguments };
      content.push({ type: 'tool-call', ...call, ...meta });
    } else if (part.type === 'thinking') {
      if (own) content.push({ type: 'reasoning', text: part.thinking, ...meta });
    } else if (part.text.trim()) content.push({ type: 'text', text: part.text, ...meta });
  }
  return content.some((part) => part.type !== 'reasoning') ? content : [];
}

function userContent(model: Model, content: string | (TextPart | ImagePart)[]): UserContent {
  const parts = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;
  return visible(model, parts)
    .filter((part) => part.type === 'image' || part.text.trim())
    .map((part) => (part.type === 'image' ? file(part) : { type: 'text', text: part.text }));
}

/** A conversation with pictures can go on with a model that sees none. */
function visible(model: Model, parts: (TextPart | ImagePart)[]): (TextPart | ImagePart)[] {
  if (model.input.includes('image')) return parts;
  return parts.map((part) =>
    part.type === 'image' ? { type: 'text', text: '[a picture that this model cannot see]' } : part,
  );
}

const file = ({ data, mimeType }: ImagePart): UserContent[number] => ({ type: 'file', data, mediaType: mimeType });

function toolOutput(
  result: ToolResultMessage | undefined,
  shown: (TextPart | ImagePart)[],
  withImages: boolean,
): ToolResult['output'] {
  if (!result) return { type: 'error-text', value: 'The call was interrupted and has no result.' };
  if (withImages && shown.some((part) => part.type === 'image')) {
    return {
      type: 'content',
      value: shown.map((part) =>
        part.type === 'image'
          ? { type: 'image-data', data: part.data, mediaType: part.mimeType }
          : { type: 'text', text: part.text || '(empty)' },
      ),
    };
  }
  const text = shown.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n');
  return { type: result.isError ? 'error-text' : 'text', value: text || '(no text)' };
}
