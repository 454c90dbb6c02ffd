import type {
  DocumentationEntrySchema,
  DocumentationSourceSchema,
  DocumentationStateSchema,
  DocumentationTargetSchema,
} from '../../contracts/connections/documentation.js';
import type { ConnectionState, ConnectionStore } from '../accounts/connection-store.js';
import { ConnectionError } from '../errors.js';

type Target = DocumentationTargetSchema;
type Entry = Pick<DocumentationEntrySchema, 'id' | 'title' | 'level' | 'topic' | 'operationId'>;

/** One text without its words. The rows keep the order of their fields: reviews are known by a digest of them. */
export interface SourceRow extends Pick<DocumentationSourceSchema, 'id' | 'target' | 'title' | 'origin' | 'format'> {
  readonly revision: number;
  readonly hash: string | null;
  readonly length: number;
  readonly outline: string;
  readonly versions: readonly { readonly revision: number; readonly hash: string; readonly importedAt: number }[];
  /** How much of the next version has arrived. */
  readonly pendingOffset: number | null;
}

export interface EntryRow extends Entry {
  readonly target: Target;
  readonly revision: number;
  /** What the entry cites has changed since, or is gone. */
  readonly stale: boolean;
}

export type EntryFilter = Partial<Pick<Entry, 'level' | 'topic'>>;

/** What is known of connectors from texts that the user has imported, and short guidance that cites them. */
export class DocumentationLibrary {
  constructor(private readonly store: ConnectionStore) {}

  /** Whatever was collected while a connector was being made belongs to it too. */
  targets(target: Target): Target[] {
    const { creations } = this.store.state;
    if (target.kind === 'creation') {
      if (!creations.some(({ id }) => id === target.id)) throw new ConnectionError('not-found');
      return [target];
    }
    this.store.connectorDescription(target.id);
    const made = creations.filter(({ connectorId }) => connectorId === target.id);
    return [target, ...made.map(({ id }): Target => ({ kind: 'creation', id }))];
  }

  sources(target: Target): SourceRow[] {
    const belongs = this.#belongingTo(target);
    return this.store.state.documentation.sources.filter(belongs).map(sourceRow);
  }

  entries(target: Target, { level, topic }: EntryFilter = {}): EntryRow[] {
    const { state } = this.store;
    return state.documentation.entries
      .filter(this.#belongingTo(target))
      .filter(({ entry }) => entry.level === (level ?? entry.level) && entry.topic === (topic ?? entry.topic))
      .filter(({ entry }) => isTried(entry, state))
      .map((record) => entryRow(record, state.documentation));
  }

  #belongingTo(target: Target): (record: { readonly target: Target }) => boolean {
    const targets = this.targets(target);
    return (record) => targets.some(({ kind, id }) => kind === record.target.kind && id === record.target.id);
  }
}

const currentOf = ({ versions }: DocumentationSourceSchema) => versions.at(-1);

function sourceRow(source: DocumentationSourceSchema): SourceRow {
  const { id, target, title, origin, format, versions, pending } = source;
  const current = currentOf(source);
  return {
    id,
    target,
    title,
    origin,
    format,
    revision: current?.revision ?? 0,
    hash: current?.hash ?? null,
    length: current?.text.length ?? 0,
    outline: current?.outline ?? 'Upload incomplete',
    versions: versions.map(({ revision, hash, importedAt }) => ({ revision, hash, importedAt })),
    pendingOffset: pending?.text.length ?? null,
  };
}

function entryRow(
  { target, revision, entry }: DocumentationStateSchema['entries'][number],
  { sources }: DocumentationStateSchema,
): EntryRow {
  const { id, title, level, topic, operationId, citations } = entry;
  const isCurrent = ({ sourceId, hash }: (typeof citations)[number]) =>
    sources.some((source) => source.id === sourceId && currentOf(source)?.hash === hash);
  return { target, id, title, level, topic, operationId, revision, stale: !citations.every(isCurrent) };
}

/** An example counts once it has worked with a connector that is still there. */
const isTried = ({ id }: Entry, { cases, drafts }: ConnectionState): boolean =>
  !id.startsWith('example-') ||
  cases.some(
    (tried) =>
      id === `example-${tried.id}` && tried.outcome === 'passed' && drafts.some(({ hash }) => hash === tried.hash),
  );
