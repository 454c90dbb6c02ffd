import type {
  ConnectionSetupSchema,
  ConnectionSetupStartSchema,
  ConnectionSetupUpdateSchema,
  ConnectionSetupViewSchema,
} from '../../../contracts/connections/setups.js';
import type { ConnectionStore } from '../../accounts/connection-store.js';
import { ConnectionError } from '../../errors.js';
import { withRoomForGuide } from '../full-lists.js';
import {
  type EvidenceServices,
  identityOf,
  type SetupEvidence,
  SetupUnavailable,
  setupEvidence,
} from './setup-evidence.js';
import { isTrial, type TrialRecord } from './setup-trial.js';
import { blockedView, hasResult, setupView } from './setup-view.js';

type Setup = ConnectionSetupSchema;

export interface SetupServices extends EvidenceServices {
  readonly connectionStore: ConnectionStore;
  readonly runtime: { isBusy(agentId: string): boolean };
  readonly records: { find(executionId: string): Promise<TrialRecord> };
}

/**
 * Guides from the sign-in to a result that the user has accepted. Only the user's decisions are kept; how far a guide has
 * come follows from how things stand.
 */
export class ConnectionSetups {
  constructor(private readonly services: SetupServices) {}

  setups(connectionId?: string): Setup[] {
    const { setups } = this.services.connectionStore.state;
    return setups.filter((setup) => connectionId === undefined || setup.connectionId === connectionId);
  }

  isComplete(id: string | null): boolean {
    return this.setups().some((setup) => setup.id === id && setup.state === 'complete');
  }

  get(id: string): Setup {
    const setup = this.setups().find((candidate) => candidate.id === id);
    if (!setup) throw new ConnectionError('not-found');
    return setup;
  }

  /** The same request again gives the guide that is there, whatever its state. */
  async start(request: ConnectionSetupStartSchema): Promise<ConnectionSetupViewSchema> {
    const { connectionStore: store, connections, agents } = this.services;
    const known = this.setups().find(({ id }) => id === request.id);
    if (known) {
      if (requested(known) !== requested(request)) throw new ConnectionError('conflict');
      return this.inspect(known.id);
    }
    if (!connections.inspect(request.connectionId).connectorAvailable)
      throw new ConnectionError('connector-unavailable');
    const agentIdentity = identityOf(await agents.get(request.agentId));
    const startedAt = store.timestamp();
    const setup: Setup = {
      ...request,
      agentIdentity,
      revision: 1,
      state: 'active',
      focus: null,
      ...noResult,
      startedAt,
      resumedAt: startedAt,
      updatedAt: startedAt,
    };
    await store.change((state) => {
      if (state.setups.some(({ id }) => id === setup.id)) throw new ConnectionError('conflict');
      const { setups, creations } = withRoomForGuide(state);
      return { setups: [...setups, setup], creations };
    });
    return this.inspect(setup.id);
  }

  async inspect(id: string): Promise<ConnectionSetupViewSchema> {
    const setup = this.get(id);
    try {
      const evidence = await setupEvidence(this.services, setup);
      await this.#renew(setup, evidence);
      const isWorking = this.services.runtime.isBusy(setup.agentId);
      return setupView(setup, evidence, isWorking ? TRIAL_UNDER_WAY : undefined);
    } catch (error) {
      if (error instanceof SetupUnavailable) return blockedView(setup, error.blocker);
      throw error;
    }
  }

  async update(request: ConnectionSetupUpdateSchema): Promise<ConnectionSetupViewSchema> {
    const { id, expectedRevision, action } = request;
    const setup = this.get(id);
    if (setup.revision !== expectedRevision) throw new ConnectionError('conflict');
    if (action === 'pause' || action === 'cancel') {
      await this.#save(setup, { state: action === 'pause' ? 'paused' : 'cancelled' });
      return this.inspect(id);
    }
    const evidence = await this.#evidence(setup);
    const decision = await this.#decide(setup, request, evidence);
    if ((await this.#evidence(setup)).fingerprint !== evidence.fingerprint) throw new ConnectionError('conflict');
    await this.#save(setup, decision);
    return this.inspect(id);
  }

  async #decide(
    setup: Setup,
    { action, stage = 1, executionId }: ConnectionSetupUpdateSchema,
    evidence: SetupEvidence,
  ): Promise<Partial<Setup>> {
    if (action === 'resume') {
      return { state: 'active', focus: null, resumedAt: this.services.connectionStore.timestamp(), ...noResult };
    }
    if (setup.state !== 'active') throw new ConnectionError('conflict');
    if (action === 'back') return { focus: stage };
    // A trial is a check by itself, however long the user takes to read its result.
    const isReady = action === 'confirm-result' ? evidence.proven && evidence.accessApproved : evidence.prepared;
    if (!isReady) throw new ConnectionError('invalid-evidence');
    if (action === 'finish') {
      if (!hasResult(setup, evidence)) throw new ConnectionError('invalid-evidence');
      return { state: 'complete', focus: null };
    }
    const skippedResult = action === 'skip-result';
    if (!skippedResult) await this.#requireTrial(setup, evidence, executionId);
    const resultExecutionId = skippedResult ? null : (executionId ?? null);
    return { skippedResult, resultExecutionId, resultFingerprint: evidence.fingerprint, focus: null };
  }

  async #requireTrial(setup: Setup, { account }: SetupEvidence, executionId: string | undefined): Promise<void> {
    const record = executionId === undefined ? undefined : await this.services.records.find(executionId);
    if (!record || !isTrial(record, setup, account.connectorId)) throw new ConnectionError('invalid-evidence');
  }

  async #evidence(setup: Setup): Promise<SetupEvidence> {
    try {
      return await setupEvidence(this.services, setup);
    } catch (error) {
      throw error instanceof SetupUnavailable ? new ConnectionError('invalid-evidence') : error;
    }
  }

  /** Keeps an accepted result as it is written now: what else earlier versions counted may change from now on. */
  async #renew({ id }: Setup, { fingerprint, renewedFingerprint: resultFingerprint }: SetupEvidence): Promise<void> {
    if (resultFingerprint === undefined) return;
    const renewed = (setup: Setup) =>
      setup.id === id && setup.resultFingerprint === fingerprint ? { ...setup, resultFingerprint } : setup;
    await this.services.connectionStore
      .change(({ setups }) => ({ setups: setups.map(renewed) }))
      .catch((error) => console.error('The result of a setup stays as an earlier version has kept it:', error));
  }

  async #save(setup: Setup, decision: Partial<Setup>): Promise<void> {
    const { connectionStore: store } = this.services;
    await store.change(({ setups }) => {
      const stored = setups.find(({ id }) => id === setup.id);
      if (stored?.revision !== setup.revision) throw new ConnectionError('conflict');
      const saved = { ...stored, ...decision, revision: stored.revision + 1, updatedAt: store.timestamp() };
      return { setups: setups.map((other) => (other === stored ? saved : other)) };
    });
  }
}

const noResult = { skippedResult: false, resultExecutionId: null, resultFingerprint: null };

const TRIAL_UNDER_WAY = {
  stage: 6,
  state: 'running',
  detail: 'The selected assistant is working. Open its conversation to follow or stop the run.',
} as const;

const requested = ({ id, connectionId, agentId, task, capabilities }: ConnectionSetupStartSchema): string =>
  JSON.stringify([id, connectionId, agentId, task, capabilities]);
