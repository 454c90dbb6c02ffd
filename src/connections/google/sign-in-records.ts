import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { activeLoginStates, ConnectionLoginSchema } from '../../contracts/connections/sign-in.js';
import { JsonStore } from '../../kernel/json-store.js';

const MAX_LOGINS = 100;
const SavedLoginsSchema = z.strictObject({
  version: z.literal(1),
  logins: z.array(ConnectionLoginSchema).max(MAX_LOGINS),
});

type Login = ConnectionLoginSchema;

/** The attempts to sign in, the oldest first. */
export class SignInRecords {
  readonly #file: JsonStore<z.output<typeof SavedLoginsSchema>>;

  constructor(path: string) {
    this.#file = new JsonStore({
      path,
      schema: SavedLoginsSchema,
      initial: () => ({ version: 1, logins: [] }),
      finalNewline: true,
      durable: true,
    });
  }

  /** The attempt that is named, else the latest of the account. */
  async find(connectionId: string, loginId?: string): Promise<Login | null> {
    const { logins } = await this.#file.read();
    const isMeant = (login: Login) =>
      login.connectionId === connectionId && (loginId === undefined || login.id === loginId);
    return logins.findLast(isMeant) ?? null;
  }

  /** The attempts that the end of the application has interrupted, or that have left something behind. */
  async unfinished(): Promise<readonly Login[]> {
    const { logins } = await this.#file.read();
    return logins.filter(isUnfinished);
  }

  async begin(connectionId: string): Promise<Login> {
    const now = new Date().toISOString();
    const login: Login = {
      id: randomUUID(),
      connectionId,
      state: 'starting',
      code: 'none',
      startedAt: now,
      updatedAt: now,
    };
    await this.#change((logins) => {
      const tooMany = logins.length - MAX_LOGINS + 1;
      const dropped = logins.filter((each) => !isUnfinished(each)).slice(0, Math.max(0, tooMany));
      return [...logins.filter((each) => !dropped.includes(each)), login];
    });
    return login;
  }

  async move({ id }: Login, state: Login['state'], code: Login['code'] = 'none'): Promise<void> {
    const updatedAt = new Date().toISOString();
    await this.#change((logins) =>
      logins.map((login) => (login.id === id ? { ...login, state, code, updatedAt } : login)),
    );
  }

  async forget(connectionId: string): Promise<void> {
    await this.#change((logins) => logins.filter((login) => login.connectionId !== connectionId));
  }

  async #change(change: (logins: Login[]) => Login[]): Promise<void> {
    await this.#file.update(({ version, logins }) => ({ version, logins: change(logins) }));
  }
}

const isUnfinished = ({ state }: Login): boolean => activeLoginStates.includes(state) || state === 'recovery-required';
