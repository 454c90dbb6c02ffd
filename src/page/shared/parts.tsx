import { type ComponentType, createContext, Suspense, use } from 'react';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../contracts/outputs/ui-preview.js';
import type { AgentDirectoryRow } from './agent-directory.js';
import type { Bridge } from './bridge.js';
import { Boundary } from './kit/boundary.js';
import { lazily, loadsAs } from './screen.js';

interface ResultProps {
  api: Bridge;
  executionStatus?: string | undefined;
  /** The execution of the result has not succeeded, or not yet. */
  partial?: boolean;
  /** Takes little room, as in a conversation. */
  compact?: boolean;
  /** The text of the result can be copied, or its path. */
  copyable?: boolean;
  /** Gets questions for the person to review. Without it they appear below the result. */
  onFollowup?: ((prompt: string) => void) | undefined;
  onOpen?: ((path: string, sha?: string) => void) | undefined;
}

export interface ReportProps {
  api: Bridge;
  /** The document as it was read. */
  text: string;
  /** Of the saved file, both empty for an unsaved preview. */
  path: string;
  sha: string;
  saved?: boolean;
  /** What a person has done to the report stays as long as this and the text do. The path and the hash stand in for it. */
  viewKey?: string;
  /** Gets questions for the person to review. Without it they appear below the report. */
  onFollowup?: ((prompt: string) => void) | undefined;
}

/** What one screen shows of another one: no screen imports another. */
export interface Parts {
  /** The conversation with one agent. It offers the way back when it is given. */
  AgentChat: { agentId: string; onBack?: () => void };
  /** The bar below every tab. */
  FavoritesShortcut: {
    agents: readonly AgentDirectoryRow[];
    selected: AgentDirectoryRow | undefined;
    onSelect: (agentId: string) => void;
    loading: boolean;
    directoryError: string;
  };
  /** The whole page of a window that shows one file. */
  OutputPage: { api: Bridge; path: string };
  /** A file that an agent has published. */
  OutputCard: ResultProps & { output: OutputWriteResultSchema };
  /** A result that an agent shows without saving it. */
  PreviewCard: ResultProps & { preview: UiPreview; agentId: string; executionId: string | undefined };
  /** An interactive report, as wide as its place and as high as it likes. */
  InteractiveReport: ReportProps;
  /** What an agent misses of its accounts, and the way to mend it. It is read again when the key changes. */
  ResourceIssues: { api: Bridge; agentId: string; refreshKey: string };
  /** The accounts that the conversation with an agent uses, and the choice between several of one service. */
  ConnectionPicker: { agentId: string };
  /** What all agents together may do with an account. */
  ApplicationConnectionAccess: { api: Bridge; id: string };
}

export type PartComponents = { readonly [Name in keyof Parts]?: ComponentType<Parts[Name]> };
export const PartsContext = createContext<PartComponents>({});

/** Loads and fails by itself: what stands around it stays. */
export function part<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  const Part = lazily(load);
  const Whole = (props: Props) => (
    <Boundary>
      <Suspense>
        <Part {...props} />
      </Suspense>
    </Boundary>
  );
  return loadsAs(Whole, Part);
}

/** Nothing when no screen contributes it. */
export const usePart = <Name extends keyof Parts>(name: Name): PartComponents[Name] => use(PartsContext)[name];
