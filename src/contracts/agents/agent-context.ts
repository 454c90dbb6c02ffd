import type { z } from 'zod';
import type { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import type { ConnectionConsentSchema } from '../connections/consent.js';
import type { OntologyAccessSchema, PiCodingSchema } from './agent-configuration.js';
import type { LegacyImportSchema } from './memory.js';
import type { ResourceSelectionSchema } from './resource-selection.js';

/** The first page of what the agent remembers, as it was when the execution began. */
export interface MemorySnapshot {
  readonly revision: number;
  readonly content: string;
  /** Whether the page is all that the agent remembers. */
  readonly complete: boolean;
  readonly legacyImport: LegacyImportSchema;
}

/**
 * All that an execution knows of the agent it runs for. The host gathers it at the start, keeps it with the execution and
 * sends it to the worker; runs for the application itself have none.
 */
export interface AgentContext {
  id: string;
  ownership: 'system' | 'user';
  revision: number;
  /** The agent's own folder, in which it works. */
  cwd: string;
  brandName?: string;
  /** A throw-away run: it leaves no evidence, and its worker ends with it. */
  ephemeral?: boolean;

  /** Every run of the saved task opens a conversation of its own. */
  new: boolean;
  /** The conversation that the agent's session index chose, with the key of the tools that it was made with. */
  selectedSessionId?: string;
  sessionCompatibilityKey?: string;
  /** Absent when the conversation begins with this execution. */
  sessionFile?: string;
  /** The conversation that the worker opens or creates; set by the runtime. */
  sessionId?: string;

  memory?: MemorySnapshot;
  /** Nobody but the user has begun the run, so a system agent may act with the user's authority. */
  actsForUser?: boolean;
  /** What of the prompt the user has written; the rest can hold account data. */
  usersWords?: string;
  /** Those lines of `usersWords` that the agent has offered as messages: the user has sent them, and perhaps not read. */
  offeredLines?: string[];
  /** No agent that knew of account data has changed the instructions and skills, so the addresses in them are the user's. */
  hasUsersTexts?: boolean;
  /** The conversation from which the user's request was handed over. */
  begunIn?: string;
  /** What the user had said when an agent planned this run for them. */
  plannedWords?: string;
  /** Only a turn that the user wrote may change the memory. */
  memoryWritesAllowed?: boolean;
  capabilityHarness?: boolean;
  improvementManagement?: boolean;

  bash: boolean;
  /** Absent means: on for agents with a coding workspace. */
  codemode?: boolean;
  coding?: PiCodingSchema | null;
  /** The folder of the versioned resources that this execution uses. */
  resourceDirectory?: string;
  /** The text of the agent's own instructions and skills, by relative path. */
  resources: Record<string, string>;
  resourceSelection?: ResourceSelectionSchema;
  sharedPiPackages?: string[];
  resourceWarnings?: string[];

  /** Files and folders that the user lets the agent read. */
  inputs: string[];
  inputWarnings?: string[];
  uploadedFiles?: string[];
  /** The `uploadedFiles` that came with this message. */
  attachedFiles?: string[];
  outputRules: string;
  /** The folder of all outputs; set by the runtime. */
  sharedOutputDirectory?: string;

  enabledConnectors?: string[];
  /** The accounts that the agent may use. */
  connections?: ConnectionBindingsSchema;
  /** The accounts of this task, and those of them that the user named. */
  selectedConnectionIds?: string[];
  explicitConnectionIds?: string[];
  connectionConsent?: ConnectionConsentSchema | null;
  /** The accounts whose data the execution has seen; it grows while it runs. */
  connectionSources?: ConnectionBindingsSchema;
  /** The execution has read names and lists that agents with account data have made. */
  hasHeardOfAccounts?: boolean;
  connectionWarnings?: string[];

  ontologyAccess: z.output<typeof OntologyAccessSchema>;
  /** The request whose candidates the prompt lists; further traversals go on from there. */
  ontologyCatalogRequest?: string;
  ontologyContextBlock?: string;

  skillEnv?: Record<string, string>;
  skillCredentialFiles?: string[];
  skillCredentialSummary?: string[];
}
