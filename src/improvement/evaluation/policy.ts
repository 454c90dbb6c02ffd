import { isAmong, type OperationGroup, type OperationId } from '../../contracts/catalogue.js';
import { Refusal } from '../../contracts/operation.js';
import type { OperationRequest } from '../../executions/service.js';

const OUTSIDE =
  "Outside this isolated evaluation's declared effects. No external inputs, Bash, profile changes or recursive evaluations are authorized.";

/** Operations that spend or change what is the user's, take a path of the whole computer, or fetch something into it. */
const reachBeyond: readonly (OperationId | OperationGroup)[] = [
  ...(['evaluations', 'vopra', 'provider', 'pi.plugins.install', 'output.saveAs'] as const),
  ...(['agents.export', 'agents.import', 'agents.import.preview'] as const),
  ...(['skills.library.import', 'skills.library.test'] as const),
];
const harmless: readonly OperationId[] = ['provider.status', 'provider.models'];

/** Refuses what would reach beyond the copy, or make of the agent another one than is tried. */
export function staysWithin({ operation, input }: OperationRequest): void {
  const leavesCopy = isAmong(operation, reachBeyond) && !isAmong(operation, harmless);
  const changesSettings =
    operation === 'settings.update' && Object.keys(input).some((field) => field !== 'workspaceName');
  if (leavesCopy || changesSettings || (isAmong(operation, ['agents']) && grantsAccess(input))) {
    throw new Refusal('INVALID_REQUEST', OUTSIDE);
  }
}

/** A coding project has a shell too, in a folder of the user's. */
function grantsAccess(input: Readonly<Record<string, unknown>>): boolean {
  const { patch } = input;
  const { bash, inputs, coding } = (typeof patch === 'object' && patch !== null ? patch : input) as typeof input;
  return bash === true || !!coding || (Array.isArray(inputs) && inputs.length > 0);
}
