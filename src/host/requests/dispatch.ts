import type { Call } from '../../contracts/call.js';
import type { OperationId } from '../../contracts/catalogue.js';
import { notOffered, type Operation, Refusal } from '../../contracts/operation.js';
import type { Handler, ServedFamily } from '../../contracts/serve.js';

/** A request on its way through the gates. */
export interface Passing {
  readonly operation: OperationId;
  /** None for what the application does not offer. */
  readonly contract: Operation | undefined;
  /** As it was sent until the gate that checks it; behind that, with its defaults filled in. */
  input: unknown;
  readonly call: Call;
}

/** Lets a request through or refuses it by throwing. */
export type Gate = (request: Passing) => void | Promise<void>;

/** Gives the data of the reply. Every failure is thrown. */
export type Dispatch = (operation: OperationId, input: unknown, call: Call) => Promise<unknown>;

/** Every request passes all gates, in their order, and reaches the one handler of its operation. */
export function createDispatch(families: readonly ServedFamily[], gates: readonly Gate[]): Dispatch {
  const contracts = new Map<string, Operation>(families.flatMap(({ family }) => Object.entries(family)));
  const handlers = new Map<string, Handler>(families.flatMap(({ handlers }) => Object.entries(handlers)));
  return async (operation, input, call) => {
    const request: Passing = { operation, contract: contracts.get(operation), input, call };
    for (const gate of gates) {
      const waiting = gate(request);
      if (waiting) await waiting; // the other gates must still hold when the handler starts, so no needless pause
    }
    const handle = handlers.get(operation);
    if (!handle) throw notOffered(operation);
    return handle(request.input, { ...call, sent: input, refuse });
  };
}

const refuse = (...reason: ConstructorParameters<typeof Refusal>): never => {
  throw new Refusal(...reason);
};
