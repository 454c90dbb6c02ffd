type Maybe<Value> = Value | Promise<Value>;

interface Step {
  readonly run: (known: never) => unknown;
  readonly undo?: (known: never) => unknown;
}

/**
 * Work in steps, each of which builds on what those before it have found out. When one fails, the changes made until then
 * are undone, the last one first.
 */
export class Steps<Known extends object, Start extends object = Known> {
  private constructor(private readonly steps: readonly Step[]) {}

  static from<Start extends object>(): Steps<Start> {
    return new Steps([]);
  }

  /** Goes on or refuses by throwing. */
  check(run: (known: Known) => Maybe<void>): Steps<Known, Start> {
    return new Steps([...this.steps, { run }]);
  }

  /** Finds something out and changes nothing. */
  learn<Found extends object>(run: (known: Known) => Maybe<Found>): Steps<Known & Found, Start> {
    return new Steps([...this.steps, { run }]);
  }

  /** Changes something. `undo` is not asked when the change itself has failed. */
  change<Found extends object>(
    run: (known: Known) => Maybe<Found>,
    undo: (known: Known & Found) => Maybe<void>,
  ): Steps<Known & Found, Start> {
    return new Steps([...this.steps, { run, undo }]);
  }

  async run(start: Start): Promise<Known> {
    const known = { ...start };
    const done: Step[] = [];
    try {
      for (const step of this.steps) {
        Object.assign(known, await step.run(known as never));
        done.push(step);
      }
      return known as unknown as Known;
    } catch (error) {
      for (const { undo } of done.reverse()) await attempt(async () => undo?.(known as never));
      throw error;
    }
  }
}

/** The failure that led here is the one to tell. */
async function attempt(undo: () => Promise<unknown>): Promise<void> {
  try {
    await undo();
  } catch (error) {
    console.error('A change could not be undone:', error);
  }
}
