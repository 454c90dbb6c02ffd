import { CodedError } from './errors.js';

interface OpenPart {
  name: string;
  close: () => unknown;
}

/** A part that is still open: it did not close within its time, or failed to. */
export class PartNotClosed extends CodedError<'hung' | 'failed'> {}

/** Who opens something registers its closing in the same expression; the last opened is closed first. */
export class Disposal {
  readonly #parts: OpenPart[] = [];
  readonly #front: OpenPart[] = [];
  #closing: Promise<PartNotClosed[]> | undefined;

  /** Gives the part back: `const server = parts.own('endpoint', await listen(), (server) => server.close())`. */
  own<Part>(name: string, part: Part, close: (part: Part) => unknown): Part {
    this.#parts.push({ name, close: () => close(part) });
    return part;
  }

  /** Like `own`, for doors and for what the user sees: they close before everything else, the first opened first. */
  ownFront<Part>(name: string, part: Part, close: (part: Part) => unknown): Part {
    this.#front.push({ name, close: () => close(part) });
    return part;
  }

  /**
   * Closes everything, one part after the other, what is added meanwhile included. A part gets `limitMs` and is then left
   * behind. Gives those that did not close; it never rejects, and a second call joins the first.
   */
  close(limitMs: number): Promise<PartNotClosed[]> {
    this.#closing ??= this.#closeAll(limitMs);
    return this.#closing;
  }

  async #closeAll(limitMs: number): Promise<PartNotClosed[]> {
    const left: PartNotClosed[] = [];
    const next = () => this.#front.shift() ?? this.#parts.pop();
    for (let part = next(); part; part = next()) {
      const failure = await closeWithin(part, limitMs);
      if (failure) left.push(failure);
    }
    return left;
  }
}

async function closeWithin({ name, close }: OpenPart, limitMs: number): Promise<PartNotClosed | undefined> {
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise<PartNotClosed>((resolve) => {
    const hung = () => resolve(new PartNotClosed('hung', `${name} did not close within ${limitMs} ms.`, [name]));
    timer = setTimeout(hung, limitMs);
  });
  const closed = (async () => {
    try {
      await close();
      return undefined;
    } catch (cause) {
      return new PartNotClosed('failed', `${name} failed to close.`, [name], { cause });
    }
  })();
  try {
    return await Promise.race([closed, limit]);
  } finally {
    clearTimeout(timer);
  }
}
