import type { createOpenAI } from '@ai-sdk/openai';

/** What every provider package hands out, and the shapes that its `doStream` takes and gives. */
export type LanguageModel = ReturnType<ReturnType<typeof createOpenAI>['chat']>;
export type CallOptions = Parameters<LanguageModel['doStream']>[0];
export type Prompt = CallOptions['prompt'];
export type ProviderOptions = NonNullable<CallOptions['providerOptions']>;
type StreamPartOf<Stream> = Stream extends ReadableStream<infer Part> ? Part : never;
export type StreamPart = StreamPartOf<Awaited<ReturnType<LanguageModel['doStream']>>['stream']>;
