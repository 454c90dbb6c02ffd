import type { DataOf, InputOf } from '../contracts/families.js';
import { Refusal } from '../contracts/operation.js';
import { AgentStoreError } from '../kernel/errors.js';

type Asked = 'execution.start' | 'execution.status' | 'execution.output' | 'execution.cancel';
/** Asks the application as any caller does, but not in the user's name. */
export type Ask = <Id extends Asked>(operation: Id, input: InputOf<Id>) => Promise<DataOf<Id>>;

/** The same with failures that tell the reader of a run's record what was asked. */
export const explained =
  (ask: Ask): Ask =>
  (operation, input) =>
    ask(operation, input).catch((error) => {
      const speaksForItself = !(error instanceof Refusal) || error instanceof AgentStoreError;
      throw speaksForItself ? error : new Error(`${operation}: ${error.code}`, { cause: error });
    });
