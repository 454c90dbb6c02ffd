import { dirname, join } from 'node:path';
import type { Model } from '../types.js';
import { CODEX_SERVICE, type CodexService } from './codex-service.js';
import { signInToCodex } from './codex-sign-in.js';
import { storeCredential } from './credentials.js';
import { readModelsFile } from './models-file.js';
import type { OwnProvider } from './models-file-schema.js';
import { type ModelsStore, readModelsStore, storeCatalogue } from './models-store.js';
import { CODEX, keyVariableOf, PROVIDERS } from './provider-list.js';
import { fetchCatalogue } from './remote-catalogue.js';
import type { SignInDialog } from './sign-in.js';
import { storedKey } from './stored-key.js';

export interface DeredUrezuvoOptions {
  /** The credentials, shared by several processes. */
  authPath: string;
  /** The user's own models and addresses; without it only the built-in ones are known. */
  modelsPath?: string;
  /** The cache of fetched catalogues; beside the credentials by default. */
  modelsStorePath?: string;
  codexService?: CodexService;
  signal?: AbortSignal;
}

export interface RefreshResult {
  aborted: boolean;
  errors: Map<string, Error>;
}

const FRESH_MS = 24 * 3_600_000;

/** The models that can be reached and the credentials for them. */
export class DeredUrezuvo {
  private readonly runtimeKeys = new Map<string, string>();
  private readonly catalogues = new Map<string, Model[]>();

  private constructor(
    private readonly options: DeredUrezuvoOptions & { modelsStorePath: string; codexService: CodexService },
    private readonly build: typeof import('./catalogue.js').buildCatalogue,
    private own: ReadonlyMap<string, OwnProvider>,
    private store: ModelsStore,
  ) {}

  /** Reads the files and never the network. */
  static async create(options: DeredUrezuvoOptions): Promise<DeredUrezuvo> {
    options.signal?.throwIfAborted();
    const modelsStorePath = options.modelsStorePath ?? join(dirname(options.authPath), 'models-store.json');
    const [{ buildCatalogue }, own, store] = await Promise.all([
      import('./catalogue.js'), // brings a large price list, which whoever only reads sessions never needs
      readModelsFile(options.modelsPath),
      readModelsStore(modelsStorePath),
    ]);
    options.signal?.throwIfAborted();
    const complete = { codexService: CODEX_SERVICE, ...options, modelsStorePath };
    const created = new DeredUrezuvo(complete, buildCatalogue, own, store);
    for (const provider of own.keys()) created.getModels(provider); // an incomplete entry is refused now, not in use
    return created;
  }

  getModels(provider?: string): readonly Model[] {
    if (provider === undefined) return this.providerIds().flatMap((id) => this.getModels(id));
    const known =
      this.catalogues.get(provider) ?? this.build(provider, this.store[provider]?.models, this.own.get(provider));
    this.catalogues.set(provider, known);
    return known;
  }

  getModel(provider: string, id: string): Model | undefined {
    return this.getModels(provider).find((model) => model.id === id);
  }

  /** The entry that requests for this id really go to. No id stands for another model here, so it is the same. */
  getPhysicalModel(provider: string, id: string): Model | undefined {
    return this.getModel(provider, id);
  }

  /** A key given here wins over every other and is written nowhere. */
  setRuntimeApiKey(provider: string, key: string | undefined): void {
    if (key) this.runtimeKeys.set(provider, key);
    else this.runtimeKeys.delete(provider);
  }

  /** What a request needs to be accepted, or nothing when there is no key. An ended subscription token is renewed. */
  async getAuth(
    target: string | Pick<Model, 'provider'>,
    signal?: AbortSignal,
  ): Promise<{ auth: { apiKey?: string; baseUrl?: string } } | undefined> {
    const provider = typeof target === 'string' ? target : target.provider;
    const variable = keyVariableOf(provider);
    const apiKey =
      this.runtimeKeys.get(provider) ||
      (variable && process.env[variable]) ||
      (await storedKey(provider, this.options, signal));
    return apiKey ? { auth: { apiKey } } : undefined;
  }

  /**
   * Reads the models anew from the files and, with `allowNetwork`, asks the providers whose catalogue is older than a
   * day, or every one of them with `force`. Providers without a key are passed over, unless they are named.
   */
  async refresh({
    allowNetwork,
    force = false,
    providers,
    signal,
  }: {
    allowNetwork: boolean;
    force?: boolean;
    providers?: readonly string[];
    signal?: AbortSignal;
  }): Promise<RefreshResult> {
    const errors = new Map<string, Error>();
    this.own = await readModelsFile(this.options.modelsPath);
    this.store = await readModelsStore(this.options.modelsStorePath);
    this.catalogues.clear();
    if (allowNetwork) {
      const due = (providers ?? this.providerIds()).filter(
        (id) => force || Date.now() - (this.store[id]?.fetchedAt ?? 0) > FRESH_MS,
      );
      await Promise.all(
        due.map((id) =>
          this.fetchModels(id, providers !== undefined, signal).catch((error: unknown) => {
            errors.set(id, error instanceof Error ? error : new Error(String(error)));
          }),
        ),
      );
      this.catalogues.clear();
    }
    return { aborted: signal?.aborted ?? false, errors };
  }

  async signIn(provider: string, kind: 'oauth', dialog: SignInDialog): Promise<void> {
    if (provider !== CODEX || kind !== 'oauth') throw new Error(`"${provider}" has no sign-in of the kind "${kind}".`);
    const credential = await signInToCodex(this.options.codexService, dialog);
    dialog.signal.throwIfAborted();
    await storeCredential(provider, this.options.authPath, credential);
  }

  async signOut(provider: string): Promise<void> {
    await storeCredential(provider, this.options.authPath);
  }

  private providerIds(): string[] {
    return [...new Set([...PROVIDERS.map(({ id }) => id), ...this.own.keys()])];
  }

  private async fetchModels(provider: string, isNamed: boolean, signal?: AbortSignal): Promise<void> {
    const apiKey = (await this.getAuth(provider, signal))?.auth.apiKey;
    const [model] = this.getModels(provider);
    if (!apiKey || !model) {
      if (isNamed) throw new Error(`There is no key for "${provider}".`);
      return;
    }
    const models = await fetchCatalogue(model.api, model.baseUrl, apiKey, signal);
    this.store = await storeCatalogue(this.options.modelsStorePath, provider, models);
  }
}
