import { CODEX_SERVICE, type CodexService, readStoredCredential } from '@ulmira/pi-runtime/credentials';
import type { DeredUrezuvo } from '@ulmira/pi-runtime/models';
import { CODEX } from '../contracts/models/codex.js';
import type {
  CodexAuthStatusSchema,
  CodexCancelSchema,
  CodexLoginSchema,
  CodexRefreshSchema,
  CodexSubmitSchema,
} from '../contracts/models/codex-auth.js';
import { Refusal } from '../contracts/operation.js';
import { CodexLogin, SIGNED_IN } from './codex-login.js';
import { createModels } from './create-models.js';
import type { ProviderCredential } from './provider-credentials.js';

const LOGIN_MS = 600_000;
const REFRESH_MS = 20_000;

export interface CodexAuthOptions {
  /** The sign-in store. */
  readonly authPath: string;
  readonly modelsPath: string;
  /** Told when the sign-in or the list of models may have changed. */
  readonly changed: () => void;
  /** Opens the user's browser. */
  readonly openUrl: (url: string) => Promise<unknown>;
  readonly service?: CodexService;
  readonly timeoutMs?: number;
}

/** Signs the user's Codex subscription in and out. Tokens go straight into the sign-in store. */
export class CodexAuth {
  /** The latest attempt, also when it is over. */
  #login: CodexLogin | undefined;
  #message = 'Sign in to use your Codex subscription.';
  #signingOut: Promise<void> | undefined;
  #models: Promise<DeredUrezuvo> | undefined;

  constructor(private readonly options: CodexAuthOptions) {}

  async presence(): Promise<ProviderCredential> {
    const stored = await readStoredCredential(CODEX, this.options.authPath).catch(() => undefined); // as good as none
    return {
      provider: CODEX,
      name: 'Codex subscription',
      source: 'oauth',
      reference: 'Application Codex login',
      present: stored?.type === 'oauth',
    };
  }

  async status(): Promise<CodexAuthStatusSchema> {
    const { present: signedIn } = await this.presence();
    const message = signedIn ? SIGNED_IN : this.#message;
    const idle = { state: 'idle', loginId: null, url: null, userCode: null, promptId: null, message } as const;
    return { provider: CODEX, signedIn, ...(this.#login?.view ?? idle) };
  }

  /** Begins an attempt, or joins the one that is under way. Its outcome is told by `status`. */
  async start(method: CodexLoginSchema['method']): Promise<CodexAuthStatusSchema> {
    if (this.#signingOut !== undefined) throw new Error('A sign-out is in progress.');
    if (!this.#login || this.#login.isOver) {
      const { service = CODEX_SERVICE, openUrl, changed, timeoutMs = LOGIN_MS } = this.options;
      const { origin } = new URL(service.authorizeUrl);
      this.#login = new CodexLogin({ method, models: () => this.#runtime(), origin, openUrl, changed, timeoutMs });
    }
    return this.status();
  }

  async submit(answer: CodexSubmitSchema): Promise<CodexAuthStatusSchema> {
    if (!this.#login?.answer(answer)) throw new Refusal('INVALID_REQUEST', undefined, ['loginId', 'promptId']);
    return this.status();
  }

  async cancel({ loginId }: CodexCancelSchema): Promise<CodexAuthStatusSchema> {
    if (loginId !== this.#login?.view.loginId) throw new Refusal('INVALID_REQUEST', undefined, ['loginId']);
    await this.dispose();
    return this.status();
  }

  /** Keeps new attempts out until the credential is gone. */
  async logout(): Promise<CodexAuthStatusSchema> {
    this.#signingOut ??= this.#signOut().finally(() => {
      this.#signingOut = undefined;
    });
    await this.#signingOut;
    return this.status();
  }

  async #signOut(): Promise<void> {
    await this.dispose();
    await (await this.#runtime()).signOut(CODEX);
    this.#login = undefined;
    this.#message = 'Signed out. Existing in-flight requests may finish; new requests require sign-in.';
    this.options.changed();
  }

  async refreshModels(): Promise<CodexRefreshSchema> {
    const { aborted, errors } = await (await this.#runtime()).refresh({
      allowNetwork: true,
      force: true,
      providers: [CODEX],
      signal: AbortSignal.timeout(REFRESH_MS),
    });
    this.options.changed();
    const refreshed = !aborted && errors.size === 0;
    const message = refreshed
      ? 'Catalog refreshed. A successful request is still required to verify model access.'
      : 'Catalog refresh failed; retry after checking sign-in and connection.';
    return { refreshed, message };
  }

  /** Stops an attempt that is under way and waits for its end. */
  async dispose(): Promise<void> {
    await this.#login?.cancel();
  }

  /** Created at the first use; when that fails, the next use tries again. */
  #runtime(): Promise<DeredUrezuvo> {
    const { authPath, modelsPath, service: codexService = CODEX_SERVICE } = this.options;
    this.#models ??= createModels({ authPath, modelsPath, codexService }).catch((error) => {
      this.#models = undefined;
      throw error;
    });
    return this.#models;
  }
}
