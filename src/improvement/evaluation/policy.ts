import { Refusal } from '../../contracts/operation.js';
import type { OperationRequest } from '../../executions/service.js';

const OUTSIDE =
  "Outside this isolated evaluation's declared effects. No external inputs, Bash, profile changes or recursive evaluations are authorized.";

/** Refuses what would reach beyond the copy, or make of the agent another one than is tried. */
export function staysWithin({ operation, input }: OperationRequest): void {
  const leavesCopy =
    /^(evaluations|vopra)\./.test(operation) ||
    /^provider\.(?!(status|models)$)/.test(operation) ||
    /^agents\.(export$|import(\.|$))/.test(operation);
  const changesSettings =
    operation === 'settings.update' && Object.keys(input).some((field) => field !== 'workspaceName');
  if (leavesCopy || changesSettings || (operation.startsWith('agents.') && grantsAccess(input))) {
    throw new Refusal('INVALID_REQUEST', OUTSIDE);
  }
}

function grantsAccess(input: Readonly<Record<string, unknown>>): boolean {
  const { patch } = input;
  const { bash, inputs } = (typeof patch === 'object' && patch !== null ? patch : input) as typeof input;
  return bash === true || (Array.isArray(inputs) && inputs.length > 0);
}
