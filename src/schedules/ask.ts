import { agentErrors } from '../contracts/agents/agents.js';
import type { Call } from '../contracts/call.js';
import type { DataOf, InputOf } from '../contracts/families.js';
import { Refusal } from '../contracts/operation.js';

/** What is refused for the agent itself has words of its own. */
const ofAgents: readonly string[] = agentErrors;

type Asked = 'execution.start' | 'execution.status' | 'execution.output' | 'execution.cancel';
/** Asks the application as any caller does, but not in the user's name unless it is told so. */
export type Ask = <Id extends Asked>(
  operation: Id,
  input: InputOf<Id>,
  behind?: Pick<Call, 'actsForUser' | 'plannedWords' | 'handoffSources' | 'hasHeardOfAccounts'>,
) => Promise<DataOf<Id>>;

/** An `Ask` whose failures tell the reader of a run's record what was asked. */
export const explained =
  (ask: Ask): Ask =>
  (operation, input, behind) =>
    ask(operation, input, behind).catch((error) => {
      const speaksForItself = !(error instanceof Refusal) || ofAgents.includes(error.code);
      throw speaksForItself ? error : new Error(`${operation}: ${error.code}`, { cause: error });
    });
