import { Refusal } from '../contracts/operation.js';

/** The vopra service and its device tool. Its maker's adapter is handed in; without one, what needs it refuses. */
export interface VopraAdapter {
  /** Whether the service can be used now. */
  available(): boolean;
  /** Answers an operation of the vopra group, or throws the `Refusal` that its contract names. */
  run(operation: string, input: unknown, signal?: AbortSignal): Promise<unknown>;
}

/** Stands in without an adapter. */
export const noVopra: VopraAdapter = {
  available: () => false,
  run: async () => {
    throw new Refusal('VOPRA_CLI_UNAVAILABLE');
  },
};

/** Signs Google Workspace accounts in. Handed in like the vopra adapter. */
export interface GoogleSignIns {
  /** Goes on with the sign-ins that were under way. Fails when they cannot be read. */
  load(): Promise<void>;
  dispose(): Promise<void>;
}
