import type { ConnectionLoginSchema } from '../../contracts/connections/sign-in.js';

/** Ends an attempt to sign in, and says how. */
export class SignInEnd extends Error {
  override readonly name = 'SignInEnd';

  constructor(
    readonly state: ConnectionLoginSchema['state'],
    readonly code: ConnectionLoginSchema['code'],
  ) {
    super(`The sign-in ended: ${state}, ${code}.`);
  }
}

/** Whoever has begun the attempt is told, since only they can do something about it. */
export class NoBrowser extends SignInEnd {
  constructor() {
    super('failed', 'authorization-failed');
  }
}
