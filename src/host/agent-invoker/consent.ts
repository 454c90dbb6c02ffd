import { type DesktopService, isReadable, type Question, visibleOf } from '../../desktop/service.js';
import { Recent } from '../../kernel/recent.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import type { Asking } from './asking.js';
import { unwrittenOf } from './said.js';

/** What only the user can allow. */
export interface Wish extends Pick<Question, 'kind' | 'name'> {
  /** Paths, packages and addresses. Where nobody would see a question, the user has to have written them. */
  readonly needs: readonly string[];
  /** Whether they have to have written the name as well. */
  readonly needsName?: boolean;
  /** What the user would allow besides `needs`, word for word. */
  readonly texts?: readonly string[];
  /** When and how often. Whoever allows it every day allows it now, too. */
  readonly times?: Question['times'] | undefined;
  /** What a new agent goes by. */
  readonly instructions?: readonly string[];
}

interface Answers {
  readonly allowed: Set<string>;
  /** With the run that has asked: a new message of the user can be a change of mind. */
  readonly refused: string[];
}

/** Whoever is misled asks again and again. */
const MAX_REFUSALS = 2;
/** Who doesn't answer for so long has gone. */
const PATIENCE_MS = 10 * 60_000;

/**
 * The user's answers to what only they can allow. They are asked in person, in a dialog of the system: an agent can have been
 * misled by what it reads, and no text in a conversation tells for sure who wants something.
 */
export class Consent {
  readonly #conversations = new Recent<string, Answers>(100);
  readonly #questions = new SerialQueue();

  constructor(private readonly desktop: Pick<DesktopService, 'allows' | 'canAsk'> | undefined) {}

  /** Why the user does not allow it; undefined when they do. Of texts that they know, a dialog shows how they begin. */
  async refusalOf(asking: Asking, wish: Wish, known: readonly unknown[] = []): Promise<string | undefined> {
    const { kind, name, needsName, needs, texts = [], times } = wish;
    const { context, contract, input, run, signal } = asking;
    if (context.actsForUser && run.intent === 'conversation' && this.desktop?.canAsk) {
      if (!contract?.input.safeParse(input).success) return undefined; // the operation says what is wrong
      const isKnown = (text: string) => known.includes(text);
      const parts = [needs, texts.filter((text) => !isKnown(text))].map((part) => part.join('\n'));
      const text = parts.filter((part) => part !== '').join('\n\n');
      const instructions = [...texts.filter(isKnown).map(visibleOf), ...(wish.instructions ?? [])].join('\n');
      const now = { kind, name, text, ...(instructions && { instructions }), asker: run.target.name };
      const question = times ? { ...now, times } : now;
      if (!isReadable(question)) return UNREADABLE;
      const isAllowed = await this.#ask(asking, [question, now], wish.instructions && run.id);
      if (isAllowed) return undefined;
      if (isAllowed === false || signal.aborted) return DECLINED;
    }
    const unwritten = await unwrittenOf(asking, [...(needsName ? [name] : []), ...needs]);
    return unwritten.length > 0 ? `${UNWRITTEN} ${unwritten.join(', ')}` : undefined;
  }

  /**
   * One question at a time, and each one once, or once in its run. Undefined when none could be shown. A yes counts for the
   * others, too.
   */
  #ask(
    { context, run, signal }: Asking,
    [question, ...others]: readonly [Question, ...Question[]],
    runId?: string,
  ): Promise<boolean | undefined> {
    // The user begins a new one with the assistant; whoever takes over from it goes on in its own.
    const conversation = context.begunIn ?? context.sessionId ?? run.id;
    const stopped = new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined)));
    const answer = this.#questions.run(async () => {
      const { allowed, refused } = this.#conversations.get(conversation) ?? { allowed: new Set(), refused: [] };
      const keyOf = (question: Question) => JSON.stringify([wishOf(question), runId]);
      const asked = keyOf(question);
      if (allowed.has(asked)) return true;
      if (refused.length >= MAX_REFUSALS || refused.includes(`${run.id} ${asked}`)) return false;
      if (signal.aborted || !this.desktop?.canAsk) return undefined;
      const patience = AbortSignal.timeout(PATIENCE_MS);
      const answer = await this.desktop.allows(question, AbortSignal.any([signal, patience]));
      if (answer) for (const each of [question, ...others]) allowed.add(keyOf(each));
      if (answer === false) refused.push(`${run.id} ${asked}`);
      this.#conversations.set(conversation, { allowed, refused });
      const hasGone = patience.aborted || !this.desktop.canAsk; // and has allowed nothing
      return answer ?? (hasGone ? false : undefined);
    });
    return Promise.race([answer, stopped]);
  }
}

/** Whoever wants something on each weekday gets a weekly task for every one of them, so only its hour counts. */
const wishOf = ({ times, ...question }: Question) =>
  times?.recurrence === 'weekly'
    ? { ...question, weekly: new Date(times.firstRunAt).toISOString().slice(11, 16) }
    : { ...question, times };

const DECLINED =
  'The user was asked and has not allowed it. Do not ask again unless they change their mind; after two refusals, the application asks them only in a new conversation. Say what could not be done, and that they can do it themselves in the application.';
const UNREADABLE =
  'The user is asked about this, and a dialog has to show it whole: at most 20 lines, with 1,000 Latin letters or 330 Chinese characters, and none that are invisible. Make it shorter, or leave it to the user, who can do it in Agent Settings or say it to that Agent. Longer texts of an Agent can be suggested: Create agent does it with agents.improvements.prepare.';
const UNWRITTEN =
  'The user could not be asked: that takes a conversation, a display, and on Linux zenity or kdialog. So they have to write each of these as it stands here, in the first paragraph of a message, or do this in the application or from the command line:';
