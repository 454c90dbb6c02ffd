import type { StoredCredential } from './credential-entry.js';

/** What a run finds in its shell, and what it is told of it. */
export interface CredentialEnvironment {
  readonly env: Readonly<Record<string, string>>;
  /** Files that the shell may read. */
  readonly files: readonly string[];
  /** Names the variables, never their values. May be empty. */
  readonly summary: string;
}

interface Bound {
  readonly credential: StoredCredential;
  /** Null when there is none that can be read. */
  readonly secret: string | null;
  readonly skill: string;
  /** Begins the variables that no other skill's credential replaces. */
  readonly prefix: string;
}

const nothing = { env: {}, files: [], summary: '' };

export function credentialEnvironment(
  credential: StoredCredential,
  secret: string | null,
  skillName: string,
): CredentialEnvironment {
  const skill = skillName || credential.label;
  return environments[credential.type]({ credential, secret, skill, prefix: envPrefix(skill) });
}

export function envPrefix(skill: string): string {
  const words = skill
    .toUpperCase()
    .replace(/[^A-Z0-9]+/g, '_')
    .replace(/^_|_$/g, '');
  return words.slice(0, 40) || 'CUSTOM_SKILL';
}

/** The value under all of these names; nothing without a value. */
const named = (value: string | null | undefined, ...names: string[]): Record<string, string> =>
  value ? Object.fromEntries(names.map((name) => [name, value])) : {};

const environments: Readonly<Record<StoredCredential['type'], (bound: Bound) => CredentialEnvironment>> = {
  user_login({ credential: { loginCommand }, skill }) {
    const way = loginCommand
      ? `CLI login command: \`${loginCommand}\``
      : "uses the user's logged-in CLI / interactive session on this machine; if not yet authenticated, prompt the user to log in via the CLI";
    return { ...nothing, summary: `Skill "${skill}" uses interactive user login when needed (${way}).` };
  },

  account_password({ credential: { account, label }, secret, skill, prefix }) {
    const env = {
      ...named(account, 'SKILL_AUTH_USER', `${prefix}_USER`),
      ...named(secret, 'SKILL_AUTH_PASSWORD', 'SKILL_AUTH_SECRET', `${prefix}_PASSWORD`, `${prefix}_SECRET`),
    };
    const summary = `Skill "${skill}" is bound to Account/Password credential "${label}" (account: ${account || 'configured'}; injected into bash environment as $SKILL_AUTH_USER and $SKILL_AUTH_PASSWORD / $SKILL_AUTH_SECRET, plus $${prefix}_USER and $${prefix}_PASSWORD).`;
    return { ...nothing, env, summary };
  },

  oauth({ credential: { account, label, authUrl = '', loggedIn, loginWhenNecessary }, secret: token, skill, prefix }) {
    if (!token || !loggedIn) {
      const summary = `Skill "${skill}" is bound to OAuth credential "${label}" (loginWhenNecessary: ${loginWhenNecessary !== false}, loggedIn: false; user browser login at ${authUrl} is required before authenticated API calls).`;
      return { ...nothing, summary };
    }
    const isOpenAi = /openai/i.test([skill, label, authUrl].join(' '));
    const env = {
      ...named(token, 'SKILL_AUTH_TOKEN', 'SKILL_OAUTH_TOKEN', `${prefix}_TOKEN`),
      ...named(account, 'SKILL_AUTH_ACCOUNT', `${prefix}_ACCOUNT`),
      ...(isOpenAi && { ...named(token, 'OPENAI_API_KEY'), ...named(account, 'CHATGPT_ACCOUNT_ID') }),
    };
    const accounts = account ? ' and $SKILL_AUTH_ACCOUNT / $CHATGPT_ACCOUNT_ID' : '';
    const summary = `Skill "${skill}" is bound to logged-in OAuth credential "${label}" (injected into bash environment as $SKILL_AUTH_TOKEN / $SKILL_OAUTH_TOKEN${accounts}, plus $${prefix}_TOKEN).`;
    return { ...nothing, env, summary };
  },

  credential_file({ credential: { storedFilePath: path, fileName, label }, skill, prefix }) {
    if (!path) return nothing;
    const summary = `Skill "${skill}" is bound to Credential File "${label}" (${fileName}; readable in bash via $SKILL_CREDENTIAL_FILE or $${prefix}_CREDENTIAL_FILE).`;
    return { env: named(path, 'SKILL_CREDENTIAL_FILE', `${prefix}_CREDENTIAL_FILE`), files: [path], summary };
  },
};
