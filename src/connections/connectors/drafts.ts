import type {
  ConnectorActivateSchema,
  ConnectorDraftSchema,
  ConnectorSaveSchema,
  LegacyConnectorDefinitionSchema,
} from '../../contracts/connections/drafts.js';
import type { TransportDefinitionSchema } from '../../contracts/connections/transport-definition.js';
import { withNewConnector } from '../accounts/account-changes.js';
import type { ConnectionStore } from '../accounts/connection-store.js';
import { definitionHash } from '../accounts/connector-registry.js';
import { ConnectionError } from '../errors.js';
import { withRoomForDraft } from './full-lists.js';

/** Connectors whose adapters can be added to the application at any time. */
const reserved = ['google-workspace', 'vopra'];

/** A connector of the user's own whose definition is of one kind. */
export type DraftOf<Definition> = Omit<ConnectorDraftSchema, 'definition'> & { readonly definition: Definition };
export type TransportDraft = DraftOf<TransportDefinitionSchema>;
export type GitHubDraft = DraftOf<LegacyConnectorDefinitionSchema>;

export const isTransportDraft = (draft: ConnectorDraftSchema): draft is TransportDraft =>
  draft.definition.transport !== 'gh-rest';
export const isGitHubDraft = (draft: ConnectorDraftSchema): draft is GitHubDraft =>
  draft.definition.transport === 'gh-rest';

type Drafts = readonly ConnectorDraftSchema[];
export const findDraft = (drafts: Drafts, id: string): ConnectorDraftSchema | undefined =>
  drafts.find(({ definition }) => definition.id === id);

function draftIn(drafts: Drafts, id: string): ConnectorDraftSchema {
  const draft = findDraft(drafts, id);
  if (!draft) throw new ConnectionError('connector-unavailable');
  return draft;
}

/** The connectors that the user has described. Only the user makes them work, and only as they stand. */
export class ConnectorDrafts {
  constructor(private readonly store: ConnectionStore) {}

  drafts(): ConnectorDraftSchema[] {
    return this.store.state.drafts.filter(({ archived }) => !archived);
  }

  /** Archived drafts can still be read. */
  draft(id: string): ConnectorDraftSchema {
    return draftIn(this.store.state.drafts, id);
  }

  /** What was approved or checked of the connector's accounts counts no longer, since the connector is another one now. */
  async saveDraft({ definition, expectedRevision }: ConnectorSaveSchema): Promise<ConnectorDraftSchema> {
    const { id } = definition;
    const { drafts } = await this.store.change((state) => {
      const { drafts, connections } = state;
      if (this.store.isBuiltIn(id) || reserved.includes(id)) throw new ConnectionError('invalid-configuration');
      const current = findDraft(drafts, id);
      if (expectedRevision !== (current?.revision ?? 0)) throw new ConnectionError('conflict');
      const others = current ? drafts.filter((draft) => draft !== current) : withRoomForDraft(state).drafts;
      const updatedAt = this.store.timestamp();
      const revision = expectedRevision + 1;
      const saved = { definition, revision, hash: definitionHash(definition), active: false, updatedAt };
      return {
        drafts: [...others, saved],
        connections: connections.map((account) =>
          account.connectorId === id ? withNewConnector(account, updatedAt) : account,
        ),
      };
    });
    return draftIn(drafts, id);
  }

  /** The hash says which definition the user has read. */
  async activateDraft({ id, expectedRevision, hash }: ConnectorActivateSchema): Promise<ConnectorDraftSchema> {
    const { drafts } = await this.store.change(({ drafts }) => {
      const read = findDraft(drafts, id);
      const isAsRead = read && !read.archived && read.revision === expectedRevision && read.hash === hash;
      if (!isAsRead) throw new ConnectionError('conflict');
      const active = { ...read, active: true, revision: read.revision + 1, updatedAt: this.store.timestamp() };
      return { drafts: drafts.map((draft) => (draft === read ? active : draft)) };
    });
    return draftIn(drafts, id);
  }
}
