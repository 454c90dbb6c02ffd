import { CODEX_SIGN_IN_PAGE, type SkillCredentialTypeSchema } from '../../../../contracts/skills/skills.js';
import { phrase } from '../../../shared/language/translate.js';
import type { Input } from '../../../shared/operations.js';
import type { Credential } from '../library-skill.js';

/** What the user has entered about a credential to be saved. Fields of other kinds stay as they are. */
export interface CredentialDraft {
  type: SkillCredentialTypeSchema;
  label: string;
  loginCommand: string;
  account: string;
  password: string;
  authUrl: string;
  loginWhenNecessary: boolean;
  filePath: string;
}

export const firstCredential: CredentialDraft = {
  type: 'user_login',
  label: '',
  loginCommand: 'gh auth login',
  account: '',
  password: '',
  authUrl: CODEX_SIGN_IN_PAGE,
  loginWhenNecessary: true,
  filePath: '',
};

interface Kind {
  title: string;
  hint: string;
  /** The fields that a credential has beside its name. */
  input: (draft: CredentialDraft) => Partial<Input<'skills.credentials.save'>>;
}

export const credentialKinds: Readonly<Record<SkillCredentialTypeSchema, Kind>> = {
  user_login: {
    title: phrase('1. Let user log in when using (CLI / Interactive)'),
    hint: phrase('CLI prompts server/protocol & opens browser (e.g. gh auth login)'),
    input: ({ loginCommand }) => ({ loginCommand, loginWhenNecessary: true }),
  },
  account_password: {
    title: phrase('2. Account / Password'),
    hint: phrase('Username/Account + Password, API Key, or JWT credentials'),
    input: ({ account, password }) => ({ account, password }),
  },
  oauth: {
    title: phrase('3. OAuth (Browser Login)'),
    hint: phrase('Login via browser OAuth URL when necessary'),
    input: ({ authUrl, loginWhenNecessary }) => ({ authUrl, loginWhenNecessary }),
  },
  credential_file: {
    title: phrase('4. Credential File'),
    hint: phrase('Service account JSON, kubeconfig, or key file'),
    input: ({ filePath }) => ({ filePath }),
  },
};

export const credentialTypes = Object.keys(credentialKinds) as SkillCredentialTypeSchema[];

export const savedFields = (draft: CredentialDraft): Input<'skills.credentials.save'> => ({
  label: draft.label.trim(),
  type: draft.type,
  ...credentialKinds[draft.type].input(draft),
});

/** What is known of a saved credential, in English. */
export function describeCredential(credential: Credential): string {
  const { type, account, loggedIn, loginWhenNecessary, fileName } = credential;
  const login = loggedIn ? 'Logged in' : loginWhenNecessary ? 'Login when necessary' : 'Not logged in';
  return [type, account, type === 'oauth' && login, fileName].filter(Boolean).join(' · ');
}
