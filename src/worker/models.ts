import { DeredUrezuvo, type Model, readStoredCredential } from '@ulmira/pi-runtime';
import { CODEX } from '../contracts/models/codex.js';
import { providerSources } from '../contracts/models/provider.js';
import { fileStamp } from '../kernel/regular-file.js';
import type { Credentials } from './credentials.js';
import type { WorkerEnvironment } from './environment.js';
import { ProfileError } from './provider-failure.js';

const LIMIT_MS = 15_000;

/** The models and sign-ins that the user has, as the host's files tell. */
export class Models {
  #loaded: DeredUrezuvo | undefined;
  /** Of the user's own models, as they were last read. */
  #stamp: string | undefined;

  constructor(
    private readonly environment: WorkerEnvironment,
    private readonly credentials: Credentials,
  ) {}

  async runtime(): Promise<DeredUrezuvo> {
    if (this.#loaded) return this.#loaded;
    const { authPath, modelsPath, modelsStorePath } = this.environment;
    const signal = AbortSignal.timeout(LIMIT_MS);
    this.#stamp = await fileStamp(modelsPath);
    const runtime = await DeredUrezuvo.create({ authPath, modelsPath, modelsStorePath, signal });
    for (const { provider } of providerSources) {
      runtime.setRuntimeApiKey(provider, this.credentials.credentialFor(provider));
    }
    this.#loaded = runtime;
    return runtime;
  }

  async find(provider: string, id: string): Promise<Model> {
    const runtime = await this.runtime();
    const stamp = await fileStamp(this.environment.modelsPath);
    const known = provider === CODEX || stamp !== this.#stamp ? undefined : runtime.getModel(provider, id);
    if (known) return known;
    // The host's list may have grown since; that of a subscription changes with the account.
    await runtime.refresh({ allowNetwork: false, signal: AbortSignal.timeout(LIMIT_MS) });
    this.#stamp = stamp;
    const model = runtime.getModel(provider, id);
    if (!model) throw new ProfileError('model-unavailable');
    return model;
  }

  /** Refuses without a subscription's sign-in. From then on its tokens are known as secrets. */
  async requireSubscription(): Promise<void> {
    const stored = await readStoredCredential(CODEX, this.environment.authPath);
    if (stored?.type !== 'oauth') throw new ProfileError('credential-missing');
    this.credentials.add(stored.access, stored.refresh);
  }

  /** Renews the sign-in when it is about to end. */
  async signIn(signal: AbortSignal): Promise<void> {
    const runtime = await this.runtime();
    const found = await runtime.getAuth(CODEX, signal);
    if (!found) throw new ProfileError('credential-missing');
    this.credentials.add(found.auth.apiKey);
  }
}
