import { readJson } from '../json.js';

interface CallDelta {
  index?: number;
  id?: string;
  function?: { name?: string; arguments?: string };
}
interface Chunk {
  usage?: unknown;
  choices?: { delta?: { tool_calls?: CallDelta[] | null; role?: string }; finish_reason?: unknown }[];
}

const event = (chunk: Chunk) => `data: ${JSON.stringify(chunk)}\n\n`;

/**
 * Hands the arguments of a tool call on in one piece. A package that parses all it has of them at each new word would
 * otherwise spend minutes on a long file.
 */
export function mergedCalls(fetch: typeof globalThis.fetch): typeof globalThis.fetch {
  return async (input, init) => {
    const response = await fetch(input, init);
    if (!response.ok || !response.body) return response;
    const events = response.body.pipeThrough(new TextDecoderStream()).pipeThrough(mergeEvents());
    return new Response(events.pipeThrough(new TextEncoderStream()), response);
  };
}

function mergeEvents(): TransformStream<string, string> {
  const held = new HeldCalls();
  let unread = '';
  return new TransformStream({
    transform(text, controller) {
      const events = (unread + text).split(/\r?\n\r?\n/);
      unread = events.pop() ?? '';
      const passed = events.map((next) => held.pass(next)).join('');
      if (passed) controller.enqueue(passed);
    },
    flush: (controller) => controller.enqueue(held.release() + unread),
  });
}

class HeldCalls {
  private readonly calls = new Map<number, { call: CallDelta; words: string[] }>();
  /** The newest call under each number that was given: some providers give every call the same. */
  private readonly newest = new Map<number, { id?: string; index: number }>();
  private count = 0;

  /** What of an event may go on now. */
  pass(text: string): string {
    if (!text.startsWith('data:')) return `${text}\n\n`; // a sign of life
    const chunk = text.includes('"tool_calls"') ? (readJson(text.slice(5)) as Chunk | undefined) : undefined;
    const [choice] = chunk?.choices ?? [];
    const { tool_calls: deltas, ...others } = choice?.delta ?? {};
    if (!chunk || !deltas?.length) return `${this.release()}${text}\n\n`;
    for (const call of deltas) this.hold(call);
    const rest = event({ ...chunk, choices: [{ ...choice, delta: others }] });
    if (choice?.finish_reason || chunk.usage) return this.release() + rest;
    const { role: _role, ...said } = others;
    return Object.values(said).some((value) => (Array.isArray(value) ? value.length > 0 : value)) ? rest : '';
  }

  release(): string {
    if (this.calls.size === 0) return '';
    const merged = [...this.calls.values()].map(({ call, words }) => ({
      ...call,
      function: { ...call.function, arguments: words.join('') },
    }));
    this.calls.clear();
    // The package tells of a call whose arguments are no whole JSON only when more of it comes.
    const more = merged.map(({ index }) => ({ index, function: { arguments: '' } }));
    return [merged, more].map((calls) => event({ choices: [{ delta: { tool_calls: calls } }] })).join('');
  }

  private hold(call: CallDelta): void {
    const words = call.function?.arguments ?? '';
    const index = this.indexOf(call);
    const known = this.calls.get(index);
    if (known) known.words.push(words);
    else this.calls.set(index, { call: { ...call, index }, words: [words] });
  }

  private indexOf({ index: given = 0, id, function: called }: CallDelta): number {
    const newest = this.newest.get(given);
    if (newest && (newest.id === id || !id || !called?.name)) return newest.index;
    const index = this.count++;
    this.newest.set(given, { id, index });
    return index;
  }
}
