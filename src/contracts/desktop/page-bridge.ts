import type { AgentStateEvent } from '../agents/agent-state-event.js';
import type { ExecutionEvent } from '../executions/execution-event.js';
import type { SettingsSchema } from '../settings/settings.js';

/** A notice that the user clicked leads to one execution, or to a file that it wrote. */
export interface NavigationTarget {
  readonly workspace: string | null;
  readonly agentId: string;
  /** Empty for work that did not start. */
  readonly executionId: string;
  readonly outputPath?: string;
}

/** What a page hears of without asking, by the member that takes its listeners. */
export interface PageEvents {
  onExecutionEvent: ExecutionEvent;
  onAgentStateChanged: AgentStateEvent;
  onSettingsChanged: SettingsSchema;
  onDesktopNavigate: NavigationTarget;
}

/** What the page of the main window asks first. */
export const firstQuestions = [
  { operation: 'agents.list', input: { offset: 0 } },
  { operation: 'provider.status', input: {} },
  { operation: 'settings.get', input: {} },
] as const;

/** What a page is told, whatever it asks for, while the application is locked. */
export const UNLOCK_FIRST = 'Unlock the application first.';

/** The one object through which a page reaches the host. */
export const pageBridge = {
  name: 'ruravo',
  requests: ['invoke', 'pickPaths', 'chooseAgentBundle', 'desktopReady'],
  events: ['onExecutionEvent', 'onAgentStateChanged', 'onSettingsChanged', 'onDesktopNavigate'],
} as const satisfies { events: readonly (keyof PageEvents)[]; [part: string]: unknown };
