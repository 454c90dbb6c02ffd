import type { Kivo } from '../../models/service.js';
import { type RouteDecision, type RoutingCandidate, routeAgent } from './agent-routing.js';

const MAX_DECISIONS = 256;

export interface RoutingSources {
  /** What the user asked for in this turn. Throws unless the primary assistant is at it. */
  request(executionId: string): string;
  /** Whether data of connected accounts could be in what the chooser would see. */
  hasAccountData(executionId: string): Promise<boolean>;
  candidates(executionId: string): Promise<readonly RoutingCandidate[]>;
}

/** Decides once for each execution: later requests get the same answer, whatever their context. */
export class RouteDecisions {
  readonly #decisions = new Map<string, Promise<RouteDecision>>();

  constructor(
    private readonly kivo: Kivo,
    private readonly sources: RoutingSources,
  ) {}

  async of(executionId: string, context: string): Promise<RouteDecision> {
    const request = this.sources.request(executionId);
    const known = this.#decisions.get(executionId);
    if (known !== undefined) return known;
    const decision = this.#decide(executionId, request, context);
    this.#decisions.set(executionId, decision);
    decision.catch(() => this.#decisions.delete(executionId)); // a failure decides nothing
    const [oldest] = this.#decisions.keys();
    if (oldest !== undefined && this.#decisions.size > MAX_DECISIONS) this.#decisions.delete(oldest);
    return decision;
  }

  /** The chooser is a service of others: account data must not reach it. */
  async #decide(executionId: string, request: string, context: string): Promise<RouteDecision> {
    if (!this.kivo.enabled || (await this.sources.hasAccountData(executionId))) {
      return { source: 'language-model', reason: 'unavailable' };
    }
    return routeAgent(this.kivo, request, context, await this.sources.candidates(executionId));
  }
}
