export type SignInEvent =
  /** The user opens `url` in a browser. */
  | { type: 'authorization'; url: string }
  /** The user opens `url` in any browser, also on another device, and types the code. */
  | { type: 'device_code'; url: string; userCode: string };

export type SignInQuestion =
  /** Answered with the id of an option. */
  | { type: 'choice'; message: string; options: { id: string; label: string }[]; signal: AbortSignal }
  /** Answered with the address to which the browser was sent back. `signal` fires when that came by itself. */
  | { type: 'manual_code'; message: string; signal: AbortSignal };

export interface SignInDialog {
  signal: AbortSignal;
  /** Throwing ends the sign-in. */
  notify(event: SignInEvent): void | Promise<void>;
  prompt(question: SignInQuestion): Promise<string>;
}
