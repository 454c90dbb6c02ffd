import { createContext, use } from 'react';
import type { Bridge } from './bridge.js';
import type { ChatStore } from './chat-store.js';
import type { ChatTarget } from './chat-target.js';
import type { Places, ResourcesSection, SettingsCategory } from './places.js';

/** Every way from one screen to another, and to what is missing for an agent. Ids are enough to go it. */
export interface ScreenNavigation {
  api: Bridge;
  chatStore: ChatStore;
  /** The folder of the workspace, empty for the application's own. */
  workspace: string;
  /** An account to open. The same one can be asked for again: the number is then another. */
  accountFocus: { connectionId: string; nonce: number } | undefined;
  /** A setup of a connection to open, which can be asked for again like an account. */
  creationFocus: { id: string; nonce: number } | undefined;

  /** Shows a tab, or a dialog above all that is open. */
  open<Place extends keyof Places>(place: Place, target: Places[Place]): void;
  /** What leads nowhere is not offered. */
  canOpen(place: keyof Places): boolean;
  /** At once, for an agent that the page knows; `openConversation` asks the host first. */
  showConversation(agentId: string): void;
  /** Back to all agents. */
  closeConversation(): void;

  openResources(section: ResourcesSection): void;
  openAccount(connectionId: string): void;
  openCreation(creationId: string): void;
  /** Rejects when the agent is gone, as does `openConversation`. Absent where there are no such settings. */
  openAgentSettings?(agentId: string, category?: SettingsCategory): Promise<void>;
  openConversation(agentId: string): Promise<void>;
  openResult(agentId: string, executionId: string): void;
  startTrial(agentId: string, task: string, connectionIds?: readonly string[]): Promise<void>;
}
export const ScreenNavigationContext = createContext<ScreenNavigation | undefined>(undefined);

/** Nothing outside the main window, and where a dialog lets nobody leave it. */
export const useScreenNavigation = () => use(ScreenNavigationContext);

/** The primary assistant, as the screens that set up connections talk to it. */
export interface ConnectionAssistant {
  store: ChatStore;
  target: ChatTarget;
  /** Opens the configuration, where a model can be chosen. */
  configure(): void;
  /** Before each message: rejects with what the user has to do first. */
  ensureReady(): Promise<void>;
}
export const ConnectionAssistantContext = createContext<ConnectionAssistant | undefined>(undefined);
