import {
  CreationSchema,
  type CreationStartSchema,
  type CreationUpdateSchema,
} from '../../../contracts/connections/creations.js';
import type { ConnectionStore } from '../../accounts/connection-store.js';
import { ConnectionError } from '../../errors.js';
import { withRoomForRequest } from '../full-lists.js';
import { isEqualText, revisedCreation } from './revised-creation.js';

/** The user's wishes for connections that do not exist yet. They survive every conversation about them. */
export class CreationRequests {
  constructor(private readonly store: ConnectionStore) {}

  creations(): readonly CreationSchema[] {
    return this.store.state.creations;
  }

  creation(id: string): CreationSchema {
    return creationIn(this.creations(), id);
  }

  /** The same request again gives the record that is there, whatever its state. */
  async startCreation({ id, flow, custom, ...needs }: CreationStartSchema): Promise<CreationSchema> {
    const { creations } = await this.store.change((state) => {
      const known = state.creations.find((creation) => creation.id === id);
      if (known) {
        const isSame = isEqualText([known.flow ?? 'requirements', known.needs, known.custom], [flow, needs, custom]);
        if (!isSame) throw new ConnectionError('conflict');
        return {};
      }
      const { creations, setups } = withRoomForRequest(state);
      const createdAt = this.store.timestamp();
      const begun = CreationSchema.parse({
        id,
        flow,
        needs,
        custom,
        revision: 1,
        state: 'active',
        connectorId: null,
        connectionId: null,
        setupId: null,
        mappings: [],
        createdAt,
        updatedAt: createdAt,
      });
      return { creations: [...creations, begun], setups };
    });
    return creationIn(creations, id);
  }

  async updateCreation(update: CreationUpdateSchema): Promise<CreationSchema> {
    const { creations } = await this.store.change(({ creations }) => {
      const creation = creations.find(({ id }) => id === update.id);
      if (creation?.revision !== update.expectedRevision) throw new ConnectionError('conflict');
      const revised = CreationSchema.parse(revisedCreation(creation, update, this.store));
      return { creations: creations.map((other) => (other === creation ? revised : other)) };
    });
    return creationIn(creations, update.id);
  }
}

function creationIn(creations: readonly CreationSchema[], id: string): CreationSchema {
  const creation = creations.find((candidate) => candidate.id === id);
  if (!creation) throw new ConnectionError('not-found');
  return creation;
}
