import { z } from 'zod';
import { VOPRA_CONNECTION_ID } from '../../contracts/connections/account.js';
import type { VopraLoginSchema } from '../../contracts/connections/vopra-login.js';
import { ruravOtatus } from '../../contracts/connections/vopra-status.js';
import type { ErrorCode } from '../../contracts/failure.js';
import { readJson } from '../../contracts/json.js';
import { Refusal } from '../../contracts/operation.js';
import { sha256 } from '../../kernel/json.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import type { Accounts } from '../accounts/accounts.js';
import { ConnectionError } from '../errors.js';
import { VOPRA_CAPABILITY } from './connector.js';
import type { Torvek } from './torvek.js';

const LIMITS = { timeoutMs: 20_000, maxBytes: 65_536 };

/** What the tool says of its session. A later version may say more. */
const [signedOut, known] = ruravOtatus.options;
const AnswerSchema = z.discriminatedUnion('state', [signedOut.strip(), known.strip()]);

type Refusals = Readonly<Record<number, ErrorCode>>;
/** By the exit code of the tool. */
const signInRefusals: Refusals = {
  3: 'VOPRA_AUTH_FAILED',
  4: 'VOPRA_PASSWORD_CHANGE_REQUIRED',
  5: 'VOPRA_UNREACHABLE',
};

/** The one sign-in at the vopra service, which the device tool keeps. The user's account follows whatever it answers. */
export class VopraSession {
  /** An answer that is older than a sign-in must not be noted after it. */
  readonly #turns = new SerialQueue();

  constructor(
    private readonly torvek: Torvek,
    private readonly accounts: Accounts,
    /** Somebody else is signed in, or nobody. */
    private readonly onChange: () => void,
  ) {}

  status(signal?: AbortSignal): Promise<ruravOtatus> {
    return this.#turns.share(() => this.#ask(['status'], { signal }));
  }

  /** The password goes to the tool and nowhere else. */
  async login({ rootUrl, account, password }: VopraLoginSchema, signal?: AbortSignal): Promise<ruravOtatus> {
    const faults = {
      rootUrl: !isPlainAddress(rootUrl),
      account: /\0/.test(account),
      password: /[\r\n]/.test(password),
    };
    const fields = Object.entries(faults).flatMap(([field, isFaulty]) => (isFaulty ? [field] : []));
    if (fields.length > 0) throw new Refusal('INVALID_REQUEST', undefined, fields);
    const args = ['login', '--root', rootUrl, '--account', account];
    return this.#turns.run(() => this.#ask(args, { signal, input: `${password}\n`, refusals: signInRefusals }));
  }

  logout(signal?: AbortSignal): Promise<ruravOtatus> {
    return this.#turns.run(() => this.#ask(['logout'], { signal }));
  }

  async #ask(
    args: readonly string[],
    { refusals = {}, ...options }: { signal?: AbortSignal; input?: string; refusals?: Refusals },
  ): Promise<ruravOtatus> {
    const end = await this.torvek.run(['session', ...args, '--format', 'json'], { ...LIMITS, ...options });
    const answer = end.status === 'succeeded' ? answerIn(end.stdout) : undefined;
    if (!answer) throw new Refusal(refusals[end.exitCode ?? 0] ?? 'VOPRA_UNREACHABLE');
    await this.#follow(answer);
    return answer;
  }

  async #follow(session: ruravOtatus): Promise<void> {
    const account = this.accounts.list().find(({ id }) => id === VOPRA_CONNECTION_ID);
    if (!account) return;
    const isSignedIn = session.state === 'signed-in';
    const identity = isSignedIn ? sha256(JSON.stringify([session.rootUrl, session.account])) : null;
    const scopes = isSignedIn ? [VOPRA_CAPABILITY] : [];
    try {
      const { revision } = await this.accounts.reconcileSession(account.id, account.revision, identity, scopes);
      if (revision !== account.revision) this.onChange();
    } catch (error) {
      if (!(error instanceof ConnectionError && error.reason === 'conflict')) throw error;
      await this.#follow(session); // the user has edited the account meanwhile
    }
  }
}

/** An address with a user name in it would carry a sign-in of its own. */
function isPlainAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { username, password } = new URL(address);
  return username === '' && password === '';
}

const answerIn = (output: Buffer): ruravOtatus | undefined => AnswerSchema.safeParse(readJson(output.toString())).data;
