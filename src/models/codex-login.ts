import { randomUUID } from 'node:crypto';
import type { DeredUrezuvo, SignInEvent, SignInQuestion } from '@ulmira/pi-runtime';
import { CODEX } from '../contracts/models/codex.js';
import type { CodexAuthStatusSchema, CodexLoginSchema, CodexSubmitSchema } from '../contracts/models/codex-auth.js';

export const SIGNED_IN = 'Signed in. Select a Codex model and test the profile.';

export interface CodexLoginOptions {
  readonly method: CodexLoginSchema['method'];
  /** Opened when the attempt begins. */
  readonly models: () => Promise<DeredUrezuvo>;
  /** The only place to which the user may be sent. */
  readonly origin: string;
  readonly openUrl: (url: string) => Promise<unknown>;
  /** Told when the attempt is over, however it ended. */
  readonly changed: () => void;
  readonly timeoutMs: number;
}

type View = Omit<CodexAuthStatusSchema, 'provider' | 'signedIn'>;

/** One attempt to sign in, which goes on in the background until the user has been at a browser. */
export class CodexLogin {
  #view: View = {
    state: 'starting',
    loginId: randomUUID(),
    url: null,
    userCode: null,
    promptId: null,
    message: 'Starting Codex sign-in…',
  };
  #answer: ((value: string) => void) | undefined;
  #hasAnswered = false;
  readonly #stop = new AbortController();
  /** Never fails: how it went is told by the view. */
  readonly ended: Promise<void>;

  constructor(private readonly options: CodexLoginOptions) {
    this.ended = this.#run();
  }

  get view(): View {
    return this.#view;
  }

  get isOver(): boolean {
    return this.#view.state !== 'starting' && this.#view.state !== 'waiting';
  }

  /** Answers the question that waits. False when it is not this one. */
  answer({ loginId, promptId, value }: CodexSubmitSchema): boolean {
    const answer = this.#answer;
    if (!answer || loginId !== this.#view.loginId || promptId !== this.#view.promptId) return false;
    this.#hasAnswered = true;
    this.#closeQuestion();
    answer(value);
    return true;
  }

  /** Resolves when nothing of the attempt is under way any more. */
  cancel(): Promise<void> {
    this.#stop.abort();
    return this.ended;
  }

  async #run(): Promise<void> {
    const { signal } = this.#stop;
    const timer = setTimeout(() => this.#stop.abort(), this.options.timeoutMs);
    try {
      const models = await this.options.models();
      signal.throwIfAborted();
      await models.signIn(CODEX, 'oauth', {
        signal,
        notify: (event) => this.#notice(event),
        prompt: (question) => this.#ask(question),
      });
      this.#show({ state: 'succeeded', message: SIGNED_IN });
    } catch (error) {
      if (signal.aborted) {
        this.#show({ state: 'cancelled', message: 'Sign-in cancelled or timed out.' });
      } else {
        // A parser's message would quote the answer, and that may hold tokens.
        console.error('The Codex sign-in failed:', error instanceof SyntaxError ? 'The answer is no JSON.' : error);
        const message = 'Codex sign-in failed. Check your connection and try signing in again.';
        this.#show({ state: 'failed', message });
      }
    }
    clearTimeout(timer);
    this.#closeQuestion();
    this.#show({ url: null, userCode: null });
    this.options.changed();
  }

  #notice(event: SignInEvent): void {
    if (this.#stop.signal.aborted) return;
    if (new URL(event.url).origin !== this.options.origin) throw new Error('Unexpected login URL');
    this.#show({
      state: 'waiting',
      url: event.url,
      userCode: event.type === 'device_code' ? event.userCode : null,
      message: 'Complete Codex sign-in in your browser. You can cancel here.',
    });
    this.options.openUrl(event.url).catch(() => {}); // the user can still open the address that is shown
  }

  async #ask(question: SignInQuestion): Promise<string> {
    const { method } = this.options;
    if (question.type === 'choice' && question.options.some(({ id }) => id === method)) return method;
    if (question.type !== 'manual_code') throw new Error('Unsupported login prompt');
    question.signal.throwIfAborted();
    return new Promise((resolve, reject) => {
      this.#answer = resolve;
      const whatWasWrong = this.#hasAnswered && { message: question.message };
      this.#show({ state: 'waiting', promptId: randomUUID(), ...whatWasWrong });
      const cancelled = () => {
        this.#closeQuestion();
        reject(new Error('Login cancelled'));
      };
      question.signal.addEventListener('abort', cancelled, { once: true });
    });
  }

  #closeQuestion(): void {
    this.#answer = undefined;
    this.#show({ promptId: null });
  }

  #show(change: Partial<View>): void {
    this.#view = { ...this.#view, ...change };
  }
}
