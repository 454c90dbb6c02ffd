import type { ComponentType } from 'react';
import type { ModelProfilesSchema, ModelTierSchema } from '../../contracts/models/provider.js';
import type { providerStatus } from '../../contracts/models/provider-status.js';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import type { ChatStore } from '../chat/store/chat-store.js';
import type { AgentDirectoryRow } from '../shared/agent-directory.js';
import type { Bridge } from '../shared/bridge.js';
import type { ChatTarget } from '../shared/chat-target.js';
import type { LibraryView } from '../shared/library-view.js';
import type { ResourcesSection } from '../shared/setup-navigation.js';
import type { CreateChats } from './root/root.js';

type OpenFile = (path: string, sha?: string) => void;
type Followup = (prompt: string, agentId?: string) => void;

/** A control that calls something optional is shown only when that is given. */
export interface AgentChatProps {
  target: ChatTarget;
  store: ChatStore;
  defaultTier: ModelTierSchema;
  onPreview?: OpenFile;
  onAnalyse?: (executionId: string) => void;
  onOpenConversation: (target: ChatTarget) => void;
  onConfiguration: () => void;
  /** The agent that the application suggested, when it can be talked to. */
  suggestionTarget?: (agentId: string) => AgentDirectoryRow | undefined;
  onOpenSuggestion?: (agent: AgentDirectoryRow, text: string) => void;
  onBack?: () => void;
  onOutput?: () => void;
}

export interface FavoritesShortcutProps {
  agents: readonly AgentDirectoryRow[];
  selected: AgentDirectoryRow | undefined;
  store: ChatStore;
  onSelect: (agentId: string) => void;
  loading: boolean;
  directoryError: string;
}

export interface FirstModelSetupProps {
  api: Bridge;
  status: providerStatus;
  tier: ModelTierSchema;
  onChanged: (status: providerStatus) => void;
  onComplete: () => void;
  onSkip: () => void;
}

export interface ConfigurationProps {
  api: Bridge;
  settings: SettingsSchema;
  providerStatus: providerStatus | undefined;
  onProviderChanged: (status: providerStatus) => void;
  onClose: () => void;
}

export interface AgentsTableProps {
  api: Bridge;
  agents: readonly AgentDirectoryRow[];
  libraryView: readonly [LibraryView, (view: LibraryView) => void];
  /** In the order of their last use. */
  recentAgents: readonly AgentDirectoryRow[];
  profiles: ModelProfilesSchema;
  defaultTier: ModelTierSchema;
  onChanged: () => void;
  onAdd: () => void;
  onTalk: (agent: AgentDirectoryRow) => void;
  onRun: (agent: AgentDirectoryRow) => void;
  /** Rejects with the reason, as does the next one. */
  onDelete: (agent: AgentDirectoryRow) => Promise<void>;
  onProfileChange: (agent: AgentDirectoryRow, tier: ModelTierSchema | null) => Promise<void>;
  onOutput?: (agent: AgentDirectoryRow) => void;
  onAnalyse?: (agent: AgentDirectoryRow) => void;
  onScheduleOutput?: OpenFile;
  onScheduleAnalyse?: (agentId: string, executionId: string) => void;
}

export interface OutputBrowserProps {
  api: Bridge;
  agents: readonly AgentDirectoryRow[];
  initialAgent?: AgentDirectoryRow | undefined;
  active: boolean;
  onFollowup?: Followup;
  /** Makes it the whole page of a window that shows this one file. */
  previewPath?: string;
}

export interface ResourcesProps {
  api: Bridge;
  section: ResourcesSection;
  onSection: (section: ResourcesSection) => void;
}

export interface AgentSettingsProps {
  api: Bridge;
  agent: AgentDirectoryRow;
  profiles: ModelProfilesSchema;
  defaultTier: ModelTierSchema;
  onProfileChange: AgentsTableProps['onProfileChange'];
  onClose: () => void;
}

export interface ExecutionAnalysisProps {
  api: Bridge;
  agentId: string;
  name: string;
  executionId?: string | undefined;
  onClose: () => void;
  onOutput?: OpenFile;
}

export interface OutputPreviewProps {
  api: Bridge;
  path: string;
  expectedSha?: string | undefined;
  onClose: () => void;
  onFollowup: Followup;
}

/** What the window consists of. A screen that is missing has no tab, and nothing offers to open it. */
export interface Screens {
  createChats: CreateChats;
  AgentChat?: ComponentType<AgentChatProps>;
  FavoritesShortcut?: ComponentType<FavoritesShortcutProps>;
  FirstModelSetup?: ComponentType<FirstModelSetupProps>;
  Configuration?: ComponentType<ConfigurationProps>;
  AgentsTable?: ComponentType<AgentsTableProps>;
  OutputBrowser?: ComponentType<OutputBrowserProps>;
  Resources?: ComponentType<ResourcesProps>;
  AgentSettings?: ComponentType<AgentSettingsProps>;
  ExecutionAnalysis?: ComponentType<ExecutionAnalysisProps>;
  OutputPreview?: ComponentType<OutputPreviewProps>;
}
