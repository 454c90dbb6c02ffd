import { Refusal } from '../contracts/operation.js';

/** How the runtime refuses. The detail follows the catalogue text of the code. */
export class AgentRuntimeError extends Refusal {}
