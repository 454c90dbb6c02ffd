/** Where the Codex subscription signs in. Tests point it at a local imitation. */
export interface CodexService {
  readonly authorizeUrl: string;
  readonly tokenUrl: string;
  /** The user opens it to type a device code. */
  readonly devicePageUrl: string;
  readonly deviceCodeUrl: string;
  readonly deviceTokenUrl: string;
  readonly deviceRedirectUrl: string;
  /** The provider accepts no other address for the browser's way back. */
  readonly callbackUrl: string;
}

export const CODEX_SERVICE: CodexService = {
  authorizeUrl: 'https://auth.openai.com/oauth/authorize',
  tokenUrl: 'https://auth.openai.com/oauth/token',
  devicePageUrl: 'https://auth.openai.com/codex/device',
  deviceCodeUrl: 'https://auth.openai.com/api/accounts/deviceauth/usercode',
  deviceTokenUrl: 'https://auth.openai.com/api/accounts/deviceauth/token',
  deviceRedirectUrl: 'https://auth.openai.com/deviceauth/callback',
  callbackUrl: 'http://localhost:1455/auth/callback',
};

export const CODEX_CLIENT_ID = 'app_EMoamEEZ73f0CkXaXp7hrann';
export const CODEX_SCOPE = 'openid profile email offline_access';
