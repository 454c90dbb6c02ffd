import type { Envelope } from '../../contracts/failure.js';
import { type Operation, Refusal } from '../../contracts/operation.js';
import { MAX_SCHEDULES } from '../../contracts/schedules/schedule.js';
import { remembered } from '../../kernel/remembered.js';
import type { Asking, AskingRun } from './asking.js';

type Taken = NonNullable<Operation['takes']>;

/** How much one run gets of what belongs to all. People plan a whole week in one message; a place stays free for them. */
const allowances: Readonly<Record<Taken, number>> = { schedule: MAX_SCHEDULES - 1, agent: 10, test: 2 };

const takenBy = remembered((_run: AskingRun) => new Map<Taken, number>());

/** Has a request answered that may use up what others need as well. One that fails takes nothing. */
export async function withinAllowance({ contract, run }: Asking, call: () => Promise<Envelope>): Promise<Envelope> {
  const kind = contract?.takes;
  if (!kind) return call();
  const taken = takenBy(run);
  const count = () => taken.get(kind) ?? 0;
  if (count() >= allowances[kind]) {
    const detail = `One run makes at most ${allowances.schedule} schedules, ${allowances.agent} Agents and ${allowances.test} tests. Report what is done, and go on once the user asks for more.`;
    throw new Refusal('AGENT_PROTECTED', detail);
  }
  taken.set(kind, count() + 1); // at once: scripts ask for many things side by side
  const answer = await call().catch((error) => {
    taken.set(kind, count() - 1);
    throw error;
  });
  if (!answer.ok) taken.set(kind, count() - 1);
  return answer;
}
