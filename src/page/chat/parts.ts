import type { ComponentType } from 'react';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../contracts/outputs/ui-preview.js';
import type { Bridge } from '../shared/bridge.js';
import type { ChatTarget } from '../shared/chat-target.js';
import type { ChatStore } from './store/chat-store.js';

interface ResultProps {
  executionStatus: string | undefined;
  /** Its execution has not succeeded, or not yet. */
  partial: boolean;
  /** Takes little room, as in a conversation. */
  compact: true;
  onFollowup: ((prompt: string) => void) | undefined;
  onOpen: (path: string, sha?: string) => void;
}

export interface OutputCardProps extends ResultProps {
  output: OutputWriteResultSchema;
}

export interface PreviewCardProps extends ResultProps {
  preview: UiPreview;
  agentId: string;
  executionId: string | undefined;
}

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

interface ResourceIssuesProps {
  api: Bridge;
  agentId: string;
  /** The issues are read again when it changes. */
  refreshKey: string;
}

/** What other screens contribute to a conversation. */
interface Parts {
  /** A file that an agent has published. */
  OutputCard?: ComponentType<OutputCardProps>;
  /** A result that an agent shows without saving it. */
  PreviewCard?: ComponentType<PreviewCardProps>;
  PromptExamples?: ComponentType<PromptExamplesProps>;
  ResourceIssues?: ComponentType<ResourceIssuesProps>;
}

/** Whatever is missing leaves no gap. */
export const parts: Parts = {};
