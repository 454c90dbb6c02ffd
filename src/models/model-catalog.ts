import type { DeredUrezuvo, DeredUrezuvoOptions } from '@ulmira/pi-runtime/models';
import { ModelDestinationSchema } from '../contracts/connections/consent.js';
import type { ModelListSchema } from '../contracts/models/model-list.js';
import { type ProviderIdSchema, supportedProviders } from '../contracts/models/provider.js';
import type { ModelPageSchema } from '../contracts/models/provider-status.js';
import { Refusal } from '../contracts/operation.js';
import { Held } from '../kernel/held.js';
import { listPage } from '../kernel/pages.js';
import { createModels } from './create-models.js';
import { type CredentialEnvironment, credentialValue } from './provider-credentials.js';

const DEFAULT_PAGE = 20;
const LIMIT_MS = 10_000;

export type ModelFiles = Required<Pick<DeredUrezuvoOptions, 'authPath' | 'modelsPath' | 'modelsStorePath'>>;

class ModelCursorError extends Refusal {
  constructor() {
    super('INVALID_REQUEST', 'Unknown cursor or cursor belongs to another provider/filter.', ['cursor']);
  }
}

/** Model ids by provider, each list sorted; null when they could not be read. */
type Snapshot = ReadonlyMap<string, readonly string[]> | null;

/** Knows which models the providers offer and where requests for one go. It never asks the network for them. */
export class ModelCatalog {
  /** Why the catalogue could not be read, such as a misspelt word in the user's own list of models. */
  fault: string | undefined;
  #snapshot: Promise<Snapshot> | undefined;
  readonly #cursors = new Held<{ provider: string; query: string; index: number }>();

  /** `credentials` are the keys in use, which the files don't have. */
  constructor(
    private readonly files: ModelFiles,
    private readonly credentials: Readonly<CredentialEnvironment>,
  ) {}

  /** The files have changed: whatever was read or handed out before no longer counts. */
  invalidate(): void {
    this.#snapshot = undefined;
    this.#cursors.forget();
  }

  /** Null when the catalogue cannot be read: that says nothing about the model. */
  async has(provider: string, model: string): Promise<boolean | null> {
    return (await this.#models(provider))?.includes(model) ?? null;
  }

  /** Null when the catalogue cannot be read. */
  async page(request: ModelListSchema & { provider: ProviderIdSchema }): Promise<ModelPageSchema | null> {
    const { provider, cursor, limit = DEFAULT_PAGE } = request;
    const query = request.query?.trim().toLowerCase() ?? '';
    const offered = await this.#models(provider);
    if (!offered) return null;

    const place = cursor === undefined ? { provider, query, index: 0 } : this.#cursors.find(cursor);
    if (place?.provider !== provider || place.query !== query) throw new ModelCursorError();
    const matching = offered.filter((id) => id.toLowerCase().includes(query));
    const { items, nextOffset, complete } = listPage(matching, { offset: place.index, limit }, (id) => id);
    const nextCursor = nextOffset === null ? null : this.#cursors.hold({ provider, query, index: nextOffset });
    return { provider, models: items, nextCursor, complete, total: matching.length };
  }

  /** Where requests for the model go as things stand now; null when that cannot be said for certain. */
  async destination(provider: string, model: string): Promise<ModelDestinationSchema | null> {
    const signal = AbortSignal.timeout(LIMIT_MS);
    try {
      const runtime = await createModels({ ...this.files, signal });
      runtime.setRuntimeApiKey(provider, credentialValue(provider, this.credentials));
      return await resolveModelDestination(runtime, provider, model, signal);
    } catch (error) {
      console.error(`The destination of ${provider}/${model} cannot be verified:`, error);
      return null;
    }
  }

  async #models(provider: string): Promise<readonly string[] | null> {
    for (;;) {
      this.#snapshot ??= this.#read();
      const reading = this.#snapshot;
      const models = await reading;
      if (reading === this.#snapshot) return models && (models.get(provider) ?? []); // else it is out of date already
    }
  }

  async #read(): Promise<Snapshot> {
    try {
      const runtime = await createModels({ ...this.files, signal: AbortSignal.timeout(LIMIT_MS) });
      return new Map(
        supportedProviders.map(({ provider }) => [
          provider,
          runtime
            .getModels(provider)
            .map(({ id }) => id)
            .sort(), // by code units: the same on every machine
        ]),
      );
    } catch (error) {
      this.fault = error instanceof Error ? error.message : String(error);
      console.error('The model catalogue cannot be read:', error);
      return null;
    }
  }
}

async function resolveModelDestination(
  runtime: Pick<DeredUrezuvo, 'getPhysicalModel' | 'getAuth'>,
  provider: string,
  model: string,
  signal: AbortSignal,
): Promise<ModelDestinationSchema | null> {
  signal.throwIfAborted();
  const entry = runtime.getPhysicalModel(provider, model);
  if (entry?.provider !== provider || entry.id !== model) return null;
  const found = await runtime.getAuth(entry, signal);
  if (!found) return null;
  const baseUrl = found.auth.baseUrl || entry.baseUrl;
  return ModelDestinationSchema.safeParse({ provider, model, api: entry.api, baseUrl }).data ?? null;
}
