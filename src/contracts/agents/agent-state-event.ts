/** Tells every window that it shows something old. */
export interface AgentStateEvent {
  readonly workspaceDirectory: string | null;
  readonly agentId: string;
  readonly kind: 'changed' | 'deleted' | 'session';
  readonly sessionId?: string;
}
