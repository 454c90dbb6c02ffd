import { isRecord, readJson } from '../json.js';
import type {
  AssistantMessage,
  ProviderMetadata,
  StreamEvent,
  TextPart,
  ThinkingPart,
  ToolCallPart,
} from '../types.js';
import { isUnknownEvent } from './error-report.js';
import type { StreamPart } from './language-model.js';
import { type Told, usageSoFar } from './usage.js';

/** No model says so much, but some servers repeat themselves for ever. */
const MAX_CHARACTERS = 4_000_000;
/** How deep lists and objects may lie in the arguments of a call. */
const MAX_DEPTH = 500;

/** A text or thinking that still grows. It takes its place in the message with its first words. */
type Block = { part: TextPart | ThinkingPart; index?: number };

/** Gathers what a provider package streams into one message and tells each step of it. */
export class Answer {
  readonly content: AssistantMessage['content'] = [];
  /** Why the answer ended, and what it cost. */
  finish: Extract<StreamPart, { type: 'finish' }> | undefined;
  /** What was told of the cost before the answer ended. */
  soFar: Told | undefined;
  /** The first error that came inside the stream. */
  error: unknown;
  hasUnknownEvents = false;
  /** Calls by id that have no arguments yet: they were cut off, or the model wrote something else than a JSON object. */
  readonly brokenCalls = new Map<string, { name: string; input: string }>();
  private readonly open = new Map<string, Block>();
  private readonly remembered = new Set<unknown>();
  private room = MAX_CHARACTERS;

  get isEndless(): boolean {
    return this.room < 0;
  }

  take(part: StreamPart): StreamEvent[] {
    switch (part.type) {
      case 'text-start':
      case 'reasoning-start':
        return [...this.end(part.id), ...this.begin(part)];
      case 'text-delta':
      case 'reasoning-delta':
        return this.grow(part);
      case 'text-end':
      case 'reasoning-end':
        this.remember(this.open.get(part.id)?.part, part.providerMetadata);
        return this.end(part.id);
      case 'tool-input-start':
        this.brokenCalls.set(part.id, { name: part.toolName, input: '' });
        return [];
      case 'tool-input-delta': {
        const written = this.fit(part.delta);
        const call = this.brokenCalls.get(part.id);
        if (call) call.input += written;
        return [];
      }
      case 'tool-call':
        return this.call(part);
      case 'finish':
        this.finish = part;
        return [];
      case 'raw':
        this.soFar = usageSoFar(part.rawValue) ?? this.soFar;
        return [];
      case 'error':
        if (isUnknownEvent(part.error)) this.hasUnknownEvents = true;
        else this.error ??= part.error;
        return [];
      default:
        return [];
    }
  }

  /** Ends the blocks that a broken stream left open. */
  close(): StreamEvent[] {
    return [...this.open.keys()].flatMap((id) => this.end(id));
  }

  private begin({ type, id, providerMetadata }: Extract<StreamPart, { type: 'text-start' | 'reasoning-start' }>): [] {
    const part: Block['part'] = type === 'text-start' ? { type: 'text', text: '' } : { type: 'thinking', thinking: '' };
    this.remember(part, providerMetadata);
    this.open.set(id, { part });
    return [];
  }

  private grow({
    id,
    delta: written,
    providerMetadata,
  }: Extract<StreamPart, { type: 'text-delta' | 'reasoning-delta' }>): StreamEvent[] {
    const block = this.open.get(id);
    this.remember(block?.part, providerMetadata);
    const delta = this.fit(written);
    if (!block || delta === '') return [];
    const { part } = block;
    const kind = part.type;
    if (part.type === 'text') part.text += delta;
    else part.thinking += delta;
    if (block.index !== undefined) return [{ type: `${kind}_delta`, index: block.index, delta }];
    const index = this.content.push(part) - 1;
    block.index = index;
    return [
      { type: `${kind}_start`, index },
      { type: `${kind}_delta`, index, delta },
    ];
  }

  private end(id: string): StreamEvent[] {
    const block = this.open.get(id);
    this.open.delete(id);
    if (!block) return [];
    const { index, part } = block;
    if (index !== undefined) {
      return part.type === 'text'
        ? [{ type: 'text_end', index, text: part.text }]
        : [{ type: 'thinking_end', index, thinking: part.thinking }];
    }
    // Thinking that the provider keeps to itself has no words, but must go back with the next request.
    if (part.type === 'thinking' && part.meta) this.content.push(part);
    return [];
  }

  private call({
    toolCallId,
    toolName,
    input: handedOn,
    providerMetadata,
  }: Extract<StreamPart, { type: 'tool-call' }>): StreamEvent[] {
    // One package hands on "{}" in place of what is no JSON, and the tool would run without its arguments.
    const input = this.brokenCalls.get(toolCallId)?.input || handedOn;
    const args = input.length > MAX_CHARACTERS ? undefined : readArguments(input);
    if (!args) {
      this.brokenCalls.set(toolCallId, { name: toolName, input });
      return [];
    }
    this.brokenCalls.delete(toolCallId);
    const toolCall: ToolCallPart = { type: 'toolCall', id: toolCallId, name: toolName, arguments: args };
    this.remember(toolCall, providerMetadata);
    return [{ type: 'toolcall_end', index: this.content.push(toolCall) - 1, toolCall }];
  }

  /** As much of a text as there is still room for. */
  private fit(text: string): string {
    const kept = text.slice(0, Math.max(0, this.room));
    this.room -= text.length;
    return kept;
  }

  private remember(part: { meta?: ProviderMetadata } | undefined, metadata: ProviderMetadata | undefined): void {
    if (!part || !metadata) return;
    for (const [name, values] of Object.entries(metadata)) {
      // One package hands the same record to several parts; it belongs to the first.
      const fresh = Object.entries(values).filter(
        ([, value]) => !this.remembered.has(value) && (JSON.stringify(value) ?? '').length <= MAX_CHARACTERS,
      );
      for (const [, value] of fresh) if (typeof value === 'object' && value !== null) this.remembered.add(value);
      if (fresh.length === 0) continue;
      part.meta ??= {};
      part.meta[name] = { ...part.meta[name], ...Object.fromEntries(fresh) };
    }
  }
}

function readArguments(input: string): Record<string, unknown> | undefined {
  if (/^\s*(null\s*)?$/.test(input)) return {};
  const value = readJson(input);
  return isRecord(value) && !isEndlesslyNested(value) ? value : undefined;
}

/** Who reads or writes the arguments later calls itself for each level, and would run out of room. */
function isEndlesslyNested(value: object): boolean {
  let level: unknown[] = [value];
  for (let depth = 0; level.length > 0; depth++) {
    if (depth > MAX_DEPTH) return true;
    level = level.flatMap((each) => (typeof each === 'object' && each !== null ? Object.values(each) : []));
  }
  return false;
}
