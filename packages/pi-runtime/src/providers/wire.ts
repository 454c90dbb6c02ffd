import type { CacheRetention, Model, StreamOptions, ThinkingLevel } from '../types.js';
import type { CallOptions, LanguageModel, Prompt, ProviderOptions } from './language-model.js';

export interface WireSettings {
  apiKey: string;
  baseURL: string;
  fetch: typeof globalThis.fetch;
  headers?: Record<string, string>;
}

/** One request as the user wants it, before the format's own words for it. */
export interface WireRequest {
  readonly model: Model;
  readonly prompt: Prompt;
  /** Clamped to what the model knows; absent when the model cannot be told. */
  readonly thinking?: ThinkingLevel;
  readonly retention: CacheRetention;
  readonly sessionId?: string;
  readonly maxTokens?: StreamOptions['maxTokens'];
}

/** A way to speak to providers: the package that does it, loaded when first used, and its words for our options. */
export interface Wire {
  open(settings: WireSettings, model: Model, prompt: Prompt): Promise<LanguageModel>;
  options?(request: WireRequest): Partial<Pick<CallOptions, 'providerOptions' | 'headers' | 'maxOutputTokens'>>;
  imagesInToolResults?(model: Model): boolean;
  /** Puts the turns into an order that the format accepts. */
  arrange?(prompt: Prompt): Prompt;
  /** How this format marks the end of a prefix that shall be cached. */
  cacheMark?(retention: 'short' | 'long', model: Model): ProviderOptions | undefined;
}
