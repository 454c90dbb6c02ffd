import type { AgentRuntime } from '../../runtime/agent-runtime.js';
import type { Kivo } from '../../runtime/kivo.js';
import { RouteDecisions } from '../../runtime/route-decisions.js';
import type { StartServices } from '../execution/demand.js';
import { startExecution } from '../execution/start-execution.js';
import type { SettingsStore } from '../settings-store.js';
import { type AccountDataServices, mayShowAccountData } from './account-data.js';
import { handoffCandidates } from './candidates.js';
import type { Routing } from './handlers.js';
import { Handoffs } from './handoffs.js';

type Services = StartServices &
  AccountDataServices & { readonly runtime: AgentRuntime; readonly store: Pick<SettingsStore, 'workspace'> };

/** `kivo` is the hosted chooser, as far as the user lets it route. */
export function createRouting(services: Services, kivo: Kivo): Routing {
  const { runtime, sessions, store } = services;
  const candidates = () => handoffCandidates(services);
  const decisions = new RouteDecisions(kivo, {
    request: (executionId) => runtime.routingPrompt(executionId),
    hasAccountData: (executionId) => mayShowAccountData(services, executionId),
    candidates,
  });
  const handoffs = new Handoffs({
    runtime,
    decisions,
    sessions,
    candidates,
    workspace: () => store.workspace(),
    start: (request, call) => startExecution({ services, request, call }),
  });
  return { candidates, decisions, handoffs };
}
