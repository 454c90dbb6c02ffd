export type ResourcesSection = 'skills' | 'tools' | 'connections';

/** The tabs that other screens lead to, and what each can be told: ids, never copies of what they stand for. */
export interface Tabs {
  chat: object;
  output: { agentId?: string };
  /** An account to open, or the setup of a connection that does not exist yet. */
  connections: { section?: ResourcesSection; connectionId?: string; creationId?: string };
  configuration: { category?: string };
}

/** Where the settings of an agent open. */
export type SettingsCategory = 'accounts';

/** The dialogs that any screen can open, told in the same way. */
export interface Dialogs {
  agentSettings: { agentId: string; category?: SettingsCategory };
  /** The name stands in for an agent that the page does not know. */
  analysis: { agentId: string; executionId?: string; name?: string };
  /** With an execution, what is to be improved about its result. */
  improve: { agentId: string; executionId?: string };
  preview: { path: string; sha?: string };
}

export type Places = Tabs & Dialogs;

/** What a tab was told last. The number rises whenever a screen leads there, even with the same words. */
export interface Visit<Tab extends keyof Tabs = keyof Tabs> {
  target: Tabs[Tab];
  number: number;
}
export type Visits = { readonly [Tab in keyof Tabs]?: Visit<Tab> };
