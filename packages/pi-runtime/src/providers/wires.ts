import type { Api, Model } from '../types.js';
import { anthropicWire } from './anthropic-wire.js';
import { completionsWire, completionsWires } from './completions-wires.js';
import { googleWire } from './google-wire.js';
import { mistralWire } from './mistral-wire.js';
import { codexWire, openaiWire } from './openai-wire.js';
import type { Wire } from './wire.js';

const WIRES: Record<Api, Wire> = {
  'openai-completions': completionsWire,
  'openai-responses': openaiWire,
  'openai-codex-responses': codexWire,
  'anthropic-messages': anthropicWire,
  'google-generative-ai': googleWire,
  'mistral-conversations': mistralWire,
};

export function wireOf({ api, provider }: Model): Wire {
  return (api === 'openai-completions' && completionsWires[provider]) || WIRES[api];
}
