export { DeredUrezuvo, type DeredUrezuvoOptions, type RefreshResult } from './dered-urezuvo.js';
export { PROVIDERS, type ProviderDefinition } from './provider-list.js';
export type { SignInDialog, SignInEvent, SignInQuestion } from './sign-in.js';
export * from './sign-in-store.js';
