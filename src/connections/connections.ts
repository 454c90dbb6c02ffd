import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';

/** An account of the user at an outside service. */
export interface Account {
  readonly id: string;
  readonly connectorId: string;
  readonly label: string;
  readonly accountEmail?: string;
  readonly mailConfiguration?: {
    readonly email: string;
    readonly imap: { readonly host: string; readonly port: number };
  };
  /** A file has a path, a server everything else. */
  readonly databaseConfiguration?: {
    readonly engine: 'postgresql' | 'mssql' | 'sqlite';
    readonly path?: string;
    readonly host?: string;
    readonly port?: number;
    readonly database?: string;
    readonly username?: string;
  };
  readonly auth: 'authorized' | 'needs-login';
  readonly enabled: boolean;
  /** Rises with every change of the account. */
  readonly revision: number;
}

export interface InspectedAccount extends Account {
  readonly pluginEnabled: boolean;
  /** Whether the user allows the account for the whole application; otherwise each agent has a consent of its own. */
  readonly applicationAccessManaged?: boolean | undefined;
  /** Rises when the account is signed in anew: an older consent no longer counts. */
  readonly authorizationGeneration: number;
  readonly capabilities: readonly { readonly capabilityId: string; readonly missingScopes: readonly string[] }[];
  /** What the last checks found. */
  readonly evidence: readonly { readonly capabilityId: string; readonly status: string; readonly expiresAt: string }[];
}

export interface Connector {
  readonly id: string;
  readonly label: string;
  readonly capabilities: readonly { readonly id: string }[];
}

/** What the services of the agents ask of the connected accounts. The answers come from memory. */
export interface Connections {
  list(): readonly Account[];
  connectors(): readonly Connector[];
  /** What the user allows the whole application. */
  applicationBindings(): ConnectionBindingsSchema;
  /** The tasks with which guides try out accounts at this agent. Agents can have written them. */
  guidedTasks(agentId: string): readonly string[];
  /** Throws for an account that does not exist. */
  inspect(connectionId: string): InspectedAccount;
}

/** An account and everything that its connector can do. */
export interface AvailableConnection {
  readonly connectionId: string;
  readonly connectorId: string;
  readonly capabilities: readonly string[];
}

/** The accounts that can do something. */
export const availableConnections = (connections: Connections): AvailableConnection[] =>
  connections.list().flatMap(({ id, connectorId }) => {
    const connector = connections.connectors().find((candidate) => candidate.id === connectorId);
    const capabilities = connector?.capabilities.map((capability) => capability.id) ?? [];
    return capabilities.length > 0 ? [{ connectionId: id, connectorId, capabilities }] : [];
  });

/** Whether the user has agreed that this agent uses the account as it is signed in now. */
export const hasConsent = (
  { connectionConsent }: AgentRecordSchema,
  { id, authorizationGeneration }: InspectedAccount,
): boolean =>
  !!connectionConsent?.authorizations.some(
    ({ connectionId, generation }) => connectionId === id && generation === authorizationGeneration,
  );
