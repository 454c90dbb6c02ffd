import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { CODEX_SERVICE, readStoredCredential } from '@ulmira/pi-runtime/credentials';
import { CODEX } from '../../contracts/models/codex.js';
import { CODEX_SIGN_IN_PAGE } from '../../contracts/skills/skills.js';
import { removeTree } from '../../kernel/remove-tree.js';

const CREATION_MS = 15_000;
const SIGN_IN_MS = 180_000;
export const LONGEST_SIGN_IN_MS = CREATION_MS + SIGN_IN_MS;

export interface CodexToken {
  readonly token: string;
  readonly accountId?: string | undefined;
}

export const isCodexAddress = (address: string): boolean =>
  new URL(address).origin === new URL(CODEX_SIGN_IN_PAGE).origin;

/**
 * Signs in to a Codex subscription, apart from the sign-in that the application itself has. `show` gets the address at
 * which the user goes on. Undefined when no token came of it.
 */
export async function signInToCodex(
  show: (address: string) => void,
  service = CODEX_SERVICE,
): Promise<CodexToken | undefined> {
  const folder = await mkdtemp(join(tmpdir(), 'ruravo-skill-oauth-'));
  const authPath = join(folder, 'auth.json');
  try {
    const { DeredUrezuvo } = await import('@ulmira/pi-runtime/models');
    const models = await DeredUrezuvo.create({
      authPath,
      modelsPath: join(folder, 'models.json'),
      modelsStorePath: join(folder, 'models-store.json'),
      codexService: service,
      signal: AbortSignal.timeout(CREATION_MS),
    });
    await models.signIn(CODEX, 'oauth', {
      signal: AbortSignal.timeout(SIGN_IN_MS),
      notify: ({ url }) => show(url),
      // Nobody is there to answer anything but how to sign in; the browser comes back by itself.
      prompt: async (question) =>
        question.type === 'choice' && question.options.some(({ id }) => id === 'browser')
          ? 'browser'
          : new Promise<never>(() => {}),
    });
    const stored = await readStoredCredential(CODEX, authPath);
    return stored?.type === 'oauth' ? { token: stored.access, accountId: stored.accountId } : undefined;
  } finally {
    await removeTree(folder).catch(() => {});
  }
}
