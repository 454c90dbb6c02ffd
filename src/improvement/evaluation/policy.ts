import { Refusal } from '../../contracts/operation.js';
import type { OperationRequest } from '../../executions/service.js';

const OUTSIDE =
  "Outside this isolated evaluation's declared effects. No external inputs, Bash, profile changes or recursive evaluations are authorized.";

/** These take a path of the whole computer, or fetch something into it. */
const readsOrWritesElsewhere =
  /^(agents\.(export|import(\.preview)?)|skills\.library\.(import|test)|pi\.plugins\.install|output\.saveAs)$/;

/** Refuses what would reach beyond the copy, or make of the agent another one than is tried. */
export function staysWithin({ operation, input }: OperationRequest): void {
  const leavesCopy =
    /^(evaluations|vopra)\./.test(operation) ||
    /^provider\.(?!(status|models)$)/.test(operation) ||
    readsOrWritesElsewhere.test(operation);
  const changesSettings =
    operation === 'settings.update' && Object.keys(input).some((field) => field !== 'workspaceName');
  if (leavesCopy || changesSettings || (operation.startsWith('agents.') && grantsAccess(input))) {
    throw new Refusal('INVALID_REQUEST', OUTSIDE);
  }
}

/** A coding project has a shell too, in a folder of the user's. */
function grantsAccess(input: Readonly<Record<string, unknown>>): boolean {
  const { patch } = input;
  const { bash, inputs, coding } = (typeof patch === 'object' && patch !== null ? patch : input) as typeof input;
  return bash === true || !!coding || (Array.isArray(inputs) && inputs.length > 0);
}
