import { mkdir } from 'node:fs/promises';
import { type AgentSession, createAgentSession, type Model, SessionManager, SettingsManager } from '@ulmira/pi-runtime';
import { isCodemodeEnabled } from '../contracts/agents/agent-configuration.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { TRANSPORT_DIAGNOSTIC } from '../contracts/executions/analysis.js';
import type { StartRequest, WorkerEvent } from '../contracts/executions/worker-messages.js';
import type { CacheSettingsSchema } from '../contracts/models/cache.js';
import type { ModelProfileSchema } from '../contracts/models/provider.js';
import type { ActiveExecution } from './active-execution.js';
import { accountTools, agentTools, chooseTools, skillTools } from './agent-tools.js';
import { preparePiCoding } from './coding/pi-coding.js';
import { Conversation } from './conversation.js';
import type { Credentials } from './credentials.js';
import { bindConnectionTransport } from './disclosure-guard.js';
import type { WorkerEnvironment } from './environment.js';
import type { Exchanges } from './exchanges.js';
import { extensionInterface } from './extension-interface.js';
import { KnownAddresses } from './known-addresses.js';
import type { Models } from './models.js';
import { createRuravoResourceLoader } from './prompt/resource-loader.js';
import { layRequests } from './request-layers.js';
import { retainCache, SessionCache } from './session-cache.js';
import { SessionEvents } from './session-events.js';
import { acceptOtherName } from './tools/operation-tool.js';
import { bindTransportDiagnostics } from './transport-diagnostics.js';
import { watchedTools } from './watched-tools.js';

/** How often the application's own runs and tests try again: somebody waits for what was wrong. */
const HURRIED_RETRIES = 3;

interface Current {
  readonly session: AgentSession;
  readonly cache: SessionCache;
  /** What a run must have in common to go on in the session. Those of agents have none: their context is new each time. */
  readonly key: string | undefined;
}

export interface SessionParts {
  readonly environment: WorkerEnvironment;
  readonly credentials: Credentials;
  readonly models: Models;
  readonly exchanges: Exchanges;
  readonly active: () => ActiveExecution | undefined;
  readonly post: (event: WorkerEvent) => void;
}

/** The model session of the worker: one at a time, made anew for every execution of an agent. */
export class Sessions {
  readonly conversation = new Conversation();
  /** The addresses that the execution knows. */
  addresses: KnownAddresses;
  #current: Current | undefined;
  #workspace: string;

  constructor(private readonly parts: SessionParts) {
    this.#workspace = parts.environment.workspace;
    this.addresses = new KnownAddresses(parts.exchanges.authorizeAnyAddress);
  }

  get session(): AgentSession | undefined {
    return this.#current?.session;
  }
  get cache(): SessionCache | undefined {
    return this.#current?.cache;
  }

  async moveTo(workspace = this.#workspace): Promise<void> {
    if (workspace !== this.#workspace) await this.#end();
    this.#workspace = workspace;
    await mkdir(workspace, { recursive: true, mode: 0o700 });
  }

  /** Gives the session in which this execution runs. */
  async ensureSession({ executionId, profile, agentContext, cache }: StartRequest): Promise<AgentSession> {
    const { credentials, models } = this.parts;
    const holdsAccountData = agentContext?.connectionConsent || agentContext?.connectionSources?.length;
    const settings: CacheSettingsSchema = holdsAccountData ? { ...cache, warming: 'off' } : cache;
    credentials.add(...Object.values(agentContext?.skillEnv ?? {}).filter((value) => value.length >= 6));
    const model = await models.find(profile.provider, profile.model);

    const key = agentContext ? undefined : JSON.stringify(settings);
    if (this.#current && key !== undefined && this.#current.key === key) {
      applySessionProfile(this.#current.session, model, profile);
      this.#current.cache.setOwner(executionId);
      return this.#current.session;
    }
    await this.#end();
    const session = await this.#createSession(model, profile, settings, agentContext);
    this.#current = { session, cache: new SessionCache(session, settings, executionId, this.parts.post), key };
    this.#bind(session, settings, agentContext);
    return session;
  }

  async #createSession(
    model: Model,
    { thinkingLevel }: ModelProfileSchema,
    cache: CacheSettingsSchema,
    context: AgentContext | undefined,
  ): Promise<AgentSession> {
    const { environment, models, exchanges, active } = this.parts;
    const coding = context?.coding
      ? await preparePiCoding(context, context.coding, cache, active()?.signal)
      : undefined;
    const { cwd, agentDir } = coding ?? { cwd: context?.cwd ?? this.#workspace, agentDir: environment.agentDir };
    const sessionManager = context ? this.conversation.open(context) : SessionManager.inMemory(cwd);
    const addresses = new KnownAddresses(exchanges.authorizeAnyAddress, context?.actsForUser);
    addresses.recall(sessionManager);
    addresses.hearUser(context?.usersWords ?? '');
    if (context?.hasUsersTexts) addresses.hearOnDemand(Object.values(context.resources));
    addresses.hearUser(context?.plannedWords ?? '');
    this.addresses = addresses;
    const resourceLoader = await createRuravoResourceLoader({
      cwd,
      agentDir,
      coding,
      context,
      addresses,
      observe: (kind, value) =>
        active()?.trace(kind, kind === 'request' ? 'Model request' : 'Provider response metadata', value),
    });
    for (const failure of resourceLoader.getExtensions().errors) {
      active()?.trace('runtime', 'Pi extension error', failure);
    }
    const own = context
      ? [
          ...agentTools(context, exchanges, environment.dataDirectory, coding),
          ...(await accountTools(context, exchanges)),
          ...(await skillTools(context, exchanges)),
        ]
      : [];
    const tools = context ? watchedTools(own, context, addresses) : [];
    const { session } = await createAgentSession({
      model,
      deredUrezuvo: await models.runtime(),
      settingsManager:
        coding?.settings ??
        SettingsManager.inMemory({
          cacheWarming: cache.warming,
          showCacheMissNotices: cache.showNotices,
          ...((!context || context.ephemeral) && { retries: HURRIED_RETRIES }),
        }),
      thinkingLevel,
      cwd,
      agentDir,
      noTools: 'builtin',
      ...chooseTools(tools, context),
      sessionManager,
      resourceLoader,
    });
    if (coding || isCodemodeEnabled(context) || context?.sharedPiPackages?.length) {
      await session.bindExtensions({ mode: 'json', ui: extensionInterface(active) });
    }
    return session;
  }

  #bind(session: AgentSession, settings: CacheSettingsSchema, context: AgentContext | undefined): void {
    const { exchanges, active } = this.parts;
    const destination = context?.connectionConsent?.destination;
    layRequests(session, [
      retainCache(settings),
      bindTransportDiagnostics((seen) => active()?.trace('runtime', TRANSPORT_DIAGNOSTIC, seen)),
      // Outside the diagnostics, which then watch its way out and open none of their own.
      ...(destination ? [bindConnectionTransport(destination, exchanges.authorizeDisclosure)] : []),
      acceptOtherName,
    ]);
    const { resourceDirectory, cwd } = context ?? {};
    const resourceFolders = [resourceDirectory, cwd].filter((folder) => folder !== undefined);
    session.subscribe(new SessionEvents(active, session, ...resourceFolders).receive);
  }

  async #end(): Promise<void> {
    const current = this.#current;
    this.#current = undefined;
    current?.cache.dispose();
    await current?.session.extensionRunner.emit('session_shutdown', { reason: 'quit' });
    current?.session.dispose();
  }
}

function applySessionProfile(session: AgentSession, model: Model, { thinkingLevel }: ModelProfileSchema): void {
  if (session.model.provider !== model.provider || session.model.id !== model.id) session.setModel(model);
  session.setThinkingLevel(thinkingLevel);
}
