import { z } from 'zod';
import { AgentIdSchema } from '../contracts/agents/agent.js';
import type { AgentRequestContext } from '../contracts/call.js';
import { ConnectionBindingsSchema, mergeConnectionSources } from '../contracts/connections/connection-bindings.js';

/** Who has written the task of a schedule. */
export const PlannerSchema = z.strictObject({
  /** Absent for the user. */
  agentId: AgentIdSchema.optional(),
  /** The agent had the user's authority, so it could plan for every other one. */
  administers: z.boolean().default(false),
  /** The accounts whose data can be in the task. */
  connectionSources: ConnectionBindingsSchema.default([]),
  /** Whether names or notes that hold such data can be in it. */
  hasHeardOfAccounts: z.literal(true).optional(),
});
export type PlannerSchema = z.output<typeof PlannerSchema>;

/** As much of the state of a workspace as tells who planned what. */
interface Planned {
  readonly schedules: readonly { readonly id: string }[];
  readonly planners?: Record<string, PlannerSchema> | undefined;
}

const user: PlannerSchema = { administers: false, connectionSources: [] };

export const plannerOf = ({ planners = {} }: Planned, scheduleId: string): PlannerSchema =>
  planners[scheduleId] ?? user;

/** Notes who has written the task as it stands now. Account data that was in it before can still be there. */
export function withPlanner<State extends Planned>(
  state: State,
  scheduleId: string,
  agent: AgentRequestContext | undefined,
): State {
  const { connectionSources, hasHeardOfAccounts } = plannerOf(state, scheduleId);
  const planner: PlannerSchema = {
    ...(agent && { agentId: agent.agentId }),
    administers: agent?.administers ?? false,
    connectionSources: mergeConnectionSources(connectionSources, agent?.connectionSources ?? []),
    ...((hasHeardOfAccounts || agent?.hasHeardOfAccounts) && { hasHeardOfAccounts: true as const }),
  };
  const isKept = (id: string) => id !== scheduleId && state.schedules.some((schedule) => schedule.id === id);
  const others = Object.entries(state.planners ?? {}).filter(([id]) => isKept(id));
  return { ...state, planners: Object.fromEntries([...others, [scheduleId, planner]]) };
}
