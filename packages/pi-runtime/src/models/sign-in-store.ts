// What a program may need of the sign-in store before it needs any model.
export { CODEX_SERVICE, type CodexService } from './codex-service.js';
export { type Credential, type OauthCredential, readStoredCredential } from './credentials.js';
