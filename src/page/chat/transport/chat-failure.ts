import { HostRefusal } from '../../shared/bridge.js';

/** Its message is for the user and shown as it is. */
export class ChatFailure extends Error {
  override readonly name = 'ChatFailure';
}

/** What the user is told. The messages of other errors, such as a lost connection, would mean nothing to them. */
export const failureText = (error: unknown, otherwise: string): string =>
  error instanceof ChatFailure || error instanceof HostRefusal ? error.message : otherwise;
