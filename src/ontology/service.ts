import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';
import type { Ground, Opened } from '../kernel/roster.js';
import { gatedKivo, type Kivo } from '../models/service.js';
import type { SettingsStore } from '../settings/service.js';
import type { OntologyCaller, OntologyData, OntologyInput, OntologyOperation } from './graph/store.js';
import type { OntologyRoute } from './routing/route.js';
import { WorkspaceGraph } from './workspace-graph.js';

/** What the agents of the selected workspace know, in one graph. Only what must have it creates its file. */
export interface WorkspaceOntology {
  exists(): Promise<boolean>;
  /** The accounts whose data the graph holds. */
  connectionSources(): Promise<ConnectionBindingsSchema>;
  /** Counts accounts to those whose data the graph holds: it is about to be written. */
  retainConnectionSources(sources: ConnectionBindingsSchema): Promise<void>;
  /** Finds what a task is about. With account data in play, neither the hosted chooser nor a catalog for the model takes part. */
  route(task: string, agentId: string, hasAccountData: boolean): Promise<OntologyRoute>;
  /** Answers an operation. What it writes is there whole or not at all, and so are the caller's accounts. */
  invoke<Id extends OntologyOperation>(
    operation: Id,
    input: OntologyInput<Id>,
    caller?: OntologyCaller,
  ): Promise<OntologyData<Id>>;
}

export interface Knowing {
  readonly ontology: WorkspaceOntology;
}

interface OntologyServices {
  readonly store: SettingsStore;
  readonly kivo: Kivo;
}

export const openOntology = ({ roster }: Ground, { store, kivo }: OntologyServices): Opened<Knowing> => {
  const chooser = gatedKivo(kivo, () => store.get().kivo.ontology);
  return {
    ontology: roster.add('ontology', new WorkspaceGraph(() => store.workspace(), chooser), {
      close: (graph) => graph.close(),
      holdsWorkspace: null, // each request keeps to the folder in which it began
      isAtWork: null,
    }),
  };
};

/** None without a graph. */
export const ontologySources = async (
  ontology: Pick<WorkspaceOntology, 'exists' | 'connectionSources'>,
): Promise<ConnectionBindingsSchema> => ((await ontology.exists()) ? ontology.connectionSources() : []);
