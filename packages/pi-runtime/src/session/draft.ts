import { closeSync, existsSync, openSync, writeSync } from 'node:fs';
import { readJson } from '../json.js';
import { readRegularFileSync } from '../regular-file.js';
import type { Message, StreamEvent } from '../types.js';
import { HeardAnswer } from './heard-answer.js';

/** `after` is the id of the message before it: while that one is the last of the conversation, this one is missing. */
interface Begun {
  readonly after: string | null;
  readonly message: Message;
}

/**
 * The message that is being said. Its line in the conversation is written only when it is complete and everybody was
 * told; until then it stands here, as far as it was heard. The last one stays: its line may have been cut off.
 */
export class Draft {
  private file: number | undefined;

  constructor(private readonly path: string) {}

  /** Begins a message, or puts its final form in the place of what was heard. */
  put(after: string | null, message: Message): void {
    this.file ??= openSync(this.path, 'w', 0o600);
    this.write({ after, message } satisfies Begun);
  }

  add(event: StreamEvent): void {
    if (event.type === 'text_delta' || event.type === 'thinking_delta') this.write(event);
  }

  /** The message has its line. */
  close(): void {
    if (this.file !== undefined) closeSync(this.file);
    this.file = undefined;
  }

  /** Gives the message that a killed process was saying after the message `after`. */
  recover(after: string | null): Message | undefined {
    if (!existsSync(this.path)) return undefined;
    let begun: Begun | undefined;
    let heard = new HeardAnswer();
    for (const line of readRegularFileSync(this.path).toString().split('\n')) {
      const value = readJson(line) as Begun | StreamEvent | undefined;
      if (value && 'after' in value) {
        begun = value;
        heard = new HeardAnswer();
      } else if (value) heard.add(value);
    }
    if (begun?.after !== after) return undefined;
    const { message } = begun;
    if (message.role !== 'assistant') return message;
    const content = [...message.content, ...heard.content];
    return content.length > 0 ? { ...message, content } : undefined;
  }

  private write(value: unknown): void {
    if (this.file !== undefined) writeSync(this.file, `${JSON.stringify(value)}\n`);
  }
}
