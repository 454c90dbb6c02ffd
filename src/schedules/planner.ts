import { z } from 'zod';
import { AgentIdSchema } from '../contracts/agents/agent.js';
import type { AgentRequestContext } from '../contracts/call.js';
import { ConnectionBindingsSchema, mergeConnectionSources } from '../contracts/connections/connection-bindings.js';
import { cutText } from '../kernel/text.js';

/** How much of what the user has said is kept; the latest words stand first. */
const MAX_WORDS = 20_000;

/** Who has written the task of a schedule. */
export const PlannerSchema = z.strictObject({
  /** Absent for the user. */
  agentId: AgentIdSchema.optional(),
  /** The agent had the user's authority, so it could plan for every other one. */
  administers: z.boolean().default(false),
  /** The accounts whose data can be in the task. */
  connectionSources: ConnectionBindingsSchema.default([]),
  /** Stood here for a short time; see `OriginSchema`. */
  hasHeardOfAccounts: z.literal(true).optional(),
});

/** What else can be in the task. Earlier versions refuse new fields of `PlannerSchema`, and leave these as they are. */
export const OriginSchema = z.looseObject({
  /** Whether names or notes that hold account data can be in the task. */
  hasHeardOfAccounts: z.literal(true).optional(),
  /** What the user had said to the agent that has planned the task: it can name pages and files of theirs. */
  usersWords: z.string().optional(),
});

export type Planner = z.output<typeof PlannerSchema> & z.output<typeof OriginSchema>;

/** As much of the state of a workspace as tells who planned what. */
interface Planned {
  readonly schedules: readonly { readonly id: string }[];
  readonly planners?: Record<string, z.output<typeof PlannerSchema>> | undefined;
  readonly origins?: Record<string, z.output<typeof OriginSchema>> | undefined;
}

const user = { administers: false, connectionSources: [] };

export const plannerOf = ({ planners = {}, origins = {} }: Planned, scheduleId: string): Planner => ({
  ...(planners[scheduleId] ?? user),
  ...origins[scheduleId],
});

/**
 * Notes who has written the task as it stands now. Account data that was in it before can still be there, and so can what the
 * user had named.
 */
export function withPlanner<State extends Planned>(
  state: State,
  scheduleId: string,
  agent: AgentRequestContext | undefined,
  words = '',
): State {
  const { connectionSources, hasHeardOfAccounts, usersWords = '' } = plannerOf(state, scheduleId);
  const said = (words.includes(usersWords) ? words : `${words}\n${usersWords}`).trim(); // planned runs repeat what they know
  const planner = {
    ...(agent && { agentId: agent.agentId }),
    administers: agent?.administers ?? false,
    connectionSources: mergeConnectionSources(connectionSources, agent?.connectionSources ?? []),
  };
  const origin = {
    ...((hasHeardOfAccounts || agent?.hasHeardOfAccounts) && { hasHeardOfAccounts: true as const }),
    ...(said && { usersWords: cutText(said, { units: MAX_WORDS }) }),
  };
  const isKept = ([id]: [string, unknown]) =>
    id !== scheduleId && state.schedules.some((schedule) => schedule.id === id);
  const noted = <Note>(notes: Record<string, Note> = {}, note: Note) =>
    Object.fromEntries([...Object.entries(notes).filter(isKept), [scheduleId, note]]);
  return { ...state, planners: noted(state.planners, planner), origins: noted(state.origins, origin) };
}
