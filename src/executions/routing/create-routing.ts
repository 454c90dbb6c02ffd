import { gatedKivo, type Kivo } from '../../models/service.js';
import type { SettingsStore } from '../../settings/service.js';
import type { AgentRuntime } from '../agent-runtime.js';
import type { StartServices } from '../start/demand.js';
import { startExecution } from '../start/start-execution.js';
import { type AccountDataServices, mayShowAccountData } from './account-data.js';
import { type Destination, destinations, withCapabilities } from './candidates.js';
import { Handoffs } from './handoffs.js';
import { RouteDecisions } from './route-decisions.js';

export type RoutingServices = StartServices &
  AccountDataServices & {
    readonly runtime: AgentRuntime;
    readonly store: SettingsStore;
    /** The hosted chooser. */
    readonly kivo: Kivo;
  };

export function createRouting(services: RoutingServices) {
  const { runtime, sessions, store, kivo } = services;
  const present = () => destinations(services);
  const described = (agents: readonly Destination[]) => withCapabilities(services, agents);
  const permitted = gatedKivo(kivo, () => store.get().kivo.routing);
  const decisions = new RouteDecisions(permitted, {
    request: (executionId) => runtime.routingPrompt(executionId),
    hasAccountData: (executionId) => mayShowAccountData(services, executionId),
    candidates: async () => described(await present()),
  });
  const handoffs = new Handoffs({
    runtime,
    decisions,
    sessions,
    destinations: present,
    workspace: () => store.workspace(),
    start: (request, call) => startExecution({ services, request, call }),
  });
  return { destinations: present, described, handoffs };
}
