import { join } from 'node:path';
import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';
import { Refusal } from '../contracts/operation.js';
import { CodedError } from '../kernel/errors.js';
import { entryAt } from '../kernel/managed-path.js';
import { programFile } from '../kernel/program-file.js';
import { LastingThread } from '../kernel/threads/lasting-thread.js';
import type { Kivo } from '../models/service.js';
import type { OntologyCaller, OntologyData, OntologyInput, OntologyOperation } from './graph/store.js';
import type { work } from './ontology.thread.js';
import { chooseEntity, type OntologyRoute, undecided } from './routing/route.js';
import type { WorkspaceOntology } from './service.js';

/** Threads hold the files open; this one never waits for any. */
export class WorkspaceGraph implements WorkspaceOntology {
  #open: { readonly path: string; readonly thread: LastingThread<typeof work> } | undefined;
  /** The threads of earlier workspaces, which do what was asked of them first. */
  #left: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly workspace: () => string,
    private readonly kivo: Kivo,
  ) {}

  get #path(): string {
    return join(this.workspace(), '.ruravo', 'ontology.sqlite');
  }

  /** The file of the selected workspace, and its own thread: only the end of a thread is sure to close a file. */
  #current() {
    const path = this.#path;
    if (this.#open?.path !== path) {
      this.#leave();
      const program = programFile('ontology.thread.js', import.meta.url);
      this.#open = { path, thread: new LastingThread(program, { timeoutMs: 30_000, memoryMb: 1_000 }) };
    }
    return this.#open;
  }

  #leave(): void {
    this.#left = Promise.all([this.#left, this.#open?.thread.close()]);
  }

  async exists(): Promise<boolean> {
    return (await entryAt(this.#path)) !== undefined;
  }

  async connectionSources(): Promise<ConnectionBindingsSchema> {
    const { path, thread } = this.#current();
    return thread.call('connectionSources', [path]).catch(explain);
  }

  async retainConnectionSources(sources: ConnectionBindingsSchema): Promise<void> {
    const { path, thread } = this.#current();
    return thread.call('retainConnectionSources', [path, sources]).catch(explain);
  }

  async invoke<Id extends OntologyOperation>(
    operation: Id,
    input: OntologyInput<Id>,
    caller: OntologyCaller = {},
  ): Promise<OntologyData<Id>> {
    const { path, thread } = this.#current();
    return (await thread.call('invoke', [path, operation, input, caller]).catch(explain)) as OntologyData<Id>;
  }

  async route(task: string, targetId: string, hasAccountData: boolean): Promise<OntologyRoute> {
    const { path, thread } = this.#current();
    const hasChooser = !hasAccountData && this.kivo.enabled;
    const terms = { targetId, hasChooser, allowModelCatalog: !hasAccountData };
    const plan = await thread.call('planRoute', [path, task, terms]);
    if (!('shortlist' in plan)) return plan;
    try {
      const choice = await chooseEntity(this.kivo, task, plan.shortlist);
      if (!choice) return undecided('no-decision');
      const routing = `Kivo routed seed entity ${choice.entityId} (confidence=${choice.confidence.toFixed(2)})`;
      const injectedContext = await thread.call('formatInjectedSubgraph', [path, choice.entityId, routing]);
      return { source: 'kivo', injectedContext };
    } catch (error) {
      console.error('What the task is about could not be told from the workspace ontology:', error);
      return undecided('no-decision');
    }
  }

  async close(): Promise<void> {
    this.#leave();
    await this.#left;
  }
}

/** Tells what the graph refuses, and what is wrong with its file. */
function explain(error: unknown): never {
  if (!(error instanceof CodedError)) throw error;
  const { code, detail } = error;
  if (code === 'ONTOLOGY_ENTITY_NOT_FOUND') throw new Refusal('AGENT_NOT_FOUND', detail);
  if (code === 'ONTOLOGY_ALIAS_CONFLICT') throw new Refusal('AGENT_CONFLICT', detail);
  if (code === 'database-link') {
    throw new Refusal('INVALID_REQUEST', 'Ontology database path must not be a symbolic link.');
  }
  throw new Refusal(code.startsWith('ONTOLOGY_') ? 'INVALID_REQUEST' : 'INTERNAL_ERROR', detail);
}
