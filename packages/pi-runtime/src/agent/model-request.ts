import type { Context, Model, StreamOptions, Usage } from '../types.js';

export interface ModelRequest extends Pick<StreamOptions, 'thinkingLevel' | 'maxTokens'> {
  readonly model: Model;
  readonly context: Context;
}

/** The newest request of the conversation, which is also the beginning of the next one. */
export interface AnsweredRequest {
  readonly request: ModelRequest;
  readonly sentAt: number;
  readonly usage: Usage;
}
