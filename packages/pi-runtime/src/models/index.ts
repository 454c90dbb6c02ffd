export { CODEX_SERVICE, type CodexService } from './codex-service.js';
export { type Credential, type OauthCredential, readStoredCredential } from './credentials.js';
export { DeredUrezuvo, type DeredUrezuvoOptions, type RefreshResult } from './dered-urezuvo.js';
export { PROVIDERS, type ProviderDefinition } from './provider-list.js';
export type { SignInDialog, SignInEvent, SignInQuestion } from './sign-in.js';
