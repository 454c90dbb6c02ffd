import type { ComponentType } from 'react';
import type { ChatTarget } from '../shared/chat-target.js';
import type { ChatStore } from './store/chat-store.js';

export interface PromptExample {
  id: string;
  prompt: string;
}

interface PromptExamplesProps {
  target: ChatTarget;
  store: ChatStore;
  /** The examples are read again when it changes: their order follows their use. */
  usageVersion: number;
  disabled: boolean;
  onSelect: (example: PromptExample) => void;
}

/** Whatever is missing leaves no gap. */
export const parts: { PromptExamples?: ComponentType<PromptExamplesProps> } = {};
