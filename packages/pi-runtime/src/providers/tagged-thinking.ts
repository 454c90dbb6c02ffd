import type { StreamPart } from './language-model.js';

/** What was told of an answer so far is void, and comes again in another form. */
interface Restart {
  readonly type: 'restart';
}
type Told = StreamPart | Restart;

const OPEN = '<think>';
const CLOSE = '</think>';
const THOUGHT = { id: 'tagged' };

/**
 * Many local servers hand on a model's thinking as it writes it down: between tags, before the answer. Tags may come in
 * pieces, and some templates keep the first to themselves.
 */
export class TaggedThinking {
  private place: 'beginning' | 'thinking' | 'behind' | 'answer' | 'settled' = 'beginning';
  /** What may still become a tag. */
  private held = '';
  private readonly said: string[] = [];

  *take(part: StreamPart): Generator<Told> {
    if (part.type === 'text-delta') {
      this.held += part.delta;
      yield* this.read(part.id);
      return;
    }
    if (part.type === 'text-end') yield* this.end(part.id);
    if (part.type === 'reasoning-start' || part.type === 'tool-input-start') this.place = 'settled';
    yield part;
  }

  private *read(id: string): Generator<Told> {
    if (this.place === 'beginning') {
      const text = this.held.trimStart();
      if (OPEN.startsWith(text)) return;
      this.place = text.startsWith(OPEN) ? 'thinking' : 'answer';
      if (this.place === 'thinking') {
        this.held = text.slice(OPEN.length);
        yield { type: 'reasoning-start', ...THOUGHT };
      }
    }
    if (this.place === 'answer') yield* this.lookBack(id);
    if (this.place === 'thinking') {
      const end = this.held.indexOf(CLOSE);
      const delta = this.held.slice(0, end < 0 ? this.held.length - lengthOfBegunTag(this.held) : end);
      if (delta) yield { type: 'reasoning-delta', ...THOUGHT, delta };
      this.held = this.held.slice(delta.length);
      if (end < 0) return;
      this.held = this.held.slice(CLOSE.length);
      this.place = 'behind';
      yield { type: 'reasoning-end', ...THOUGHT };
    }
    if (this.place === 'behind') {
      this.held = this.held.trimStart();
      if (this.held) this.place = 'settled';
    }
    if (this.held) yield { type: 'text-delta', id, delta: this.held };
    this.held = '';
  }

  /**
   * A tag that closes what nothing has opened: all before it was thinking. In code or a sentence, it is what the answer
   * is about.
   */
  private *lookBack(id: string): Generator<Told> {
    const last = this.said.slice(-CLOSE.length).join('') + this.held;
    this.said.push(this.held);
    const [tag] = /<\/?think>/.exec(last) ?? [];
    if (!tag) return;
    this.place = 'settled';
    const text = this.said.join('');
    const thought = text.slice(0, text.indexOf(tag));
    const isInCode = thought.split('```').length % 2 === 0;
    if (tag !== CLOSE || isInCode || /[`'" ]$/.test(thought)) return;
    this.held = text.slice(thought.length + CLOSE.length);
    this.place = 'behind';
    yield { type: 'restart' };
    yield { type: 'reasoning-start', ...THOUGHT };
    yield { type: 'reasoning-delta', ...THOUGHT, delta: thought };
    yield { type: 'reasoning-end', ...THOUGHT };
    yield { type: 'text-start', id };
  }

  private *end(id: string): Generator<Told> {
    if (this.place === 'thinking') {
      yield { type: 'reasoning-delta', ...THOUGHT, delta: this.held };
      yield { type: 'reasoning-end', ...THOUGHT };
    } else if (this.held.trim()) yield { type: 'text-delta', id, delta: this.held };
    this.held = '';
    this.place = 'settled';
  }
}

/** How much of a text's end could go on as the closing tag. */
const lengthOfBegunTag = (text: string): number =>
  [...CLOSE].findLastIndex((_, length) => text.endsWith(CLOSE.slice(0, length)));
