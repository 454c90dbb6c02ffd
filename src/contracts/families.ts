import type { z } from 'zod';
import { agents } from './agents/agents.js';
import { bundles } from './agents/bundles.js';
import { capabilities } from './agents/capabilities.js';
import { guidance } from './agents/guidance.js';
import { guides } from './agents/guides.js';
import { memory } from './agents/memory.js';
import { organization } from './agents/organization.js';
import { resources } from './agents/resources.js';
import { sessions } from './agents/sessions.js';
import { uploads } from './agents/uploads.js';
import { connectionAccess } from './connections/access.js';
import { connectionChanges } from './connections/changes.js';
import { connections } from './connections/connections.js';
import { connectors } from './connections/connectors.js';
import { connectionCreation } from './connections/creations.js';
import { database } from './connections/database.js';
import { disclosure } from './connections/disclosure.js';
import { connectorDrafts } from './connections/drafts.js';
import { mail } from './connections/mail.js';
import { plugins as connectorPlugins } from './connections/plugins.js';
import { connectionReads } from './connections/reads.js';
import { connectionRemoval } from './connections/removals.js';
import { connectionSetup } from './connections/setups.js';
import { connectionSignIn } from './connections/sign-in.js';
import { vopra } from './connections/vopra.js';
import { desktop } from './desktop/desktop.js';
import { discovery } from './discovery.js';
import { execution } from './executions/executions.js';
import { inspection } from './executions/inspection.js';
import { pricing } from './executions/pricing.js';
import { results } from './executions/results.js';
import { routing } from './executions/routing.js';
import { tools } from './executions/tools.js';
import { evaluations } from './improvement/evaluations.js';
import { improvements } from './improvement/improvements.js';
import { codexAuth } from './models/codex-auth.js';
import { provider } from './models/models.js';
import { piRuntime } from './models/runtime-update.js';
import { deviceSnapshots } from './network/device-snapshots.js';
import { syslog } from './network/syslog.js';
import { ontology } from './ontology/ontology.js';
import type { Changed, Family, Operation } from './operation.js';
import { conversion } from './outputs/conversion.js';
import { maps } from './outputs/maps.js';
import { outputs } from './outputs/outputs.js';
import { createRegistry } from './registry.js';
import { schedules } from './schedules/schedules.js';
import { settings } from './settings/settings.js';
import { globalResources } from './skills/catalog.js';
import { skillCredentials } from './skills/credentials.js';
import { skillLibrary } from './skills/library.js';
import { piPlugins } from './skills/plugins.js';
import { app } from './status.js';

/** All that the application offers. The host does not compile without a handler for each, so what is listed is answered. */
export const families = {
  desktop,
  execution,
  inspection,
  pricing,
  tools,
  routing,
  agents,
  organization,
  resources,
  uploads,
  sessions,
  results,
  memory,
  guidance,
  capabilities,
  bundles,
  improvements,
  evaluations,
  codexAuth,
  provider,
  piRuntime,
  guides,
  outputs,
  conversion,
  maps,
  skillLibrary,
  skillCredentials,
  piPlugins,
  globalResources,
  ontology,
  schedules,
  connections,
  connectionAccess,
  connectionSignIn,
  connectors,
  connectorDrafts,
  connectionCreation,
  connectionSetup,
  connectionChanges,
  connectionReads,
  disclosure,
  connectionRemoval,
  database,
  mail,
  vopra,
  connectorPlugins,
  deviceSnapshots,
  syslog,
  discovery,
  settings,
  app,
} as const satisfies Readonly<Record<string, Family>>;

export type Families = typeof families;
type AnyFamily = Families[keyof Families];
type IdsOf<F> = F extends unknown ? keyof F : never;
type ContractOf<Id, F = AnyFamily> = F extends unknown
  ? Id extends keyof F
    ? Extract<F[Id], Operation>
    : never
  : never;

export type OfferedId = IdsOf<AnyFamily>;
/** The operations that would change something of this kind for an agent. */
export type IdThatChanges<Kind extends Changed> = {
  [Id in OfferedId]: ContractOf<Id> extends { readonly changes: Kind } ? Id : never;
}[OfferedId];
type Exchanges = {
  [Id in OfferedId]: { input: z.input<ContractOf<Id>['input']>; data: z.output<ContractOf<Id>['reply']> };
};
/** What a caller sends and gets back. */
export type InputOf<Id extends OfferedId> = Exchanges[Id]['input'];
export type DataOf<Id extends OfferedId> = Exchanges[Id]['data'];

export const registry = createRegistry(Object.values(families));
