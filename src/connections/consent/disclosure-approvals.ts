import { randomUUID } from 'node:crypto';
import { conflict } from '../../contracts/agents/refusals.js';
import type { ConnectionConsentSchema } from '../../contracts/connections/consent.js';
import {
  DISCLOSURE_NOTICE,
  type DisclosurePreviewSchema,
  type DisclosureStatusSchema,
} from '../../contracts/connections/disclosure.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { jsonBytes } from '../../contracts/request.js';
import { permitsAll, type Review, type ReviewServices, reviewAgent, workspaceOf } from './review.js';

const PREVIEW_MS = 300_000;
const MAX_PREVIEWS = 100;

interface PendingPreview extends Pick<Review, 'fingerprint' | 'root'> {
  readonly value: DisclosurePreviewSchema;
}

/** The user's approvals that one agent sends account data to one model. They cover exactly what the user has seen. */
export class DisclosureApprovals {
  readonly #pending = new Map<string, PendingPreview>();

  constructor(
    private readonly services: ReviewServices,
    private readonly now: () => number = Date.now,
  ) {}

  async preview(agentId: string): Promise<DisclosurePreviewSchema> {
    const { agent, accounts, destination, fingerprint, root } = await reviewAgent(this.services, agentId);
    const value: DisclosurePreviewSchema = {
      previewId: randomUUID(),
      agentId: agent.id,
      agentName: agent.name,
      revision: agent.revision,
      expiresAt: new Date(this.now() + PREVIEW_MS).toISOString(),
      destination,
      accounts: accounts.map(({ connectionId, label, capabilities }) => ({
        connectionId,
        label,
        capabilities: [...capabilities],
      })),
      notice: DISCLOSURE_NOTICE,
    };
    if (jsonBytes(value) > JSON_PAYLOAD_BUDGET) throw conflict('Select fewer accounts for this disclosure review.');
    for (const [id, preview] of this.#pending) if (this.#isOver(preview)) this.#pending.delete(id);
    const [oldest] = this.#pending.keys();
    if (oldest !== undefined && this.#pending.size >= MAX_PREVIEWS) this.#pending.delete(oldest);
    this.#pending.set(value.previewId, { value, fingerprint, root });
    return value;
  }

  /** A preview can be approved once. The conversation begins anew, so that it holds nothing from before. */
  async approve(agentId: string, previewId: string): Promise<DisclosureStatusSchema> {
    const preview = this.#pending.get(previewId);
    const isFor = preview?.value.agentId === agentId && preview.root === workspaceOf(this.services);
    if (!isFor || this.#isOver(preview)) {
      throw conflict('Disclosure preview expired or is unavailable. Review again.');
    }
    const seen = await reviewAgent(this.services, agentId);
    // Another approval of the same preview may have come first.
    if (seen.fingerprint !== preview.fingerprint || this.#isOver(preview) || !this.#pending.delete(previewId)) {
      throw conflict('Disclosure settings changed. Review again before approving.');
    }
    await this.services.resetSession(seen.agent);
    const { agent, accounts, destination, fingerprint } = await reviewAgent(this.services, agentId);
    if (fingerprint !== seen.fingerprint) throw conflict('Settings changed while resetting the session. Review again.');

    const consent: ConnectionConsentSchema = {
      id: randomUUID(),
      policyVersion: 1,
      approvedAt: new Date(this.now()).toISOString(),
      destination,
      bindings: agent.connections ?? [],
      authorizations: accounts.map(({ connectionId, generation }) => ({ connectionId, generation })),
    };
    const { agents } = this.services;
    const { revision } = await agents.setConnectionConsent(agentId, agent.revision, consent, agent.directory);
    return { agentId, revision, state: 'approved', approvedAt: consent.approvedAt, destination };
  }

  async status(agentId: string): Promise<DisclosureStatusSchema> {
    const { revision, connectionConsent: consent } = await this.services.agents.get(agentId);
    if (!consent) return { agentId, revision, state: 'not-approved', approvedAt: null, destination: null };
    const { approvedAt, destination } = consent;
    const isCurrent = await reviewAgent(this.services, agentId).then(
      (review) =>
        review.agent.revision === revision &&
        permitsAll(consent, review, { destination: review.destination, bindings: review.agent.connections ?? [] }),
      () => false,
    );
    return { agentId, revision, state: isCurrent ? 'approved' : 'review-required', approvedAt, destination };
  }

  async revoke(agentId: string, expectedRevision: number): Promise<DisclosureStatusSchema> {
    const { agents, resetSession } = this.services;
    const { directory } = await agents.get(agentId);
    const agent = await agents.setConnectionConsent(agentId, expectedRevision, null, directory);
    for (const [id, { value }] of this.#pending) if (value.agentId === agentId) this.#pending.delete(id);
    await resetSession(agent);
    return { agentId, revision: agent.revision, state: 'not-approved', approvedAt: null, destination: null };
  }

  #isOver({ value }: PendingPreview): boolean {
    return Date.parse(value.expiresAt) <= this.now();
  }
}
