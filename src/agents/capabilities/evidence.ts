import type { CapabilityStateSchema, CapabilityUpdateSchema } from '../../contracts/agents/capabilities.js';
import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import { Refusal } from '../../contracts/operation.js';

/** Whether a call shows that its agent can do something. Talking about abilities is none. */
const isProof = ({ status, operation, operationSucceeded }: ToolEvidenceSchema): boolean =>
  status === 'succeeded' && operationSucceeded !== false && !operation?.startsWith('agents.capabilities.');

const cited = ({ callId, operation, name }: ToolEvidenceSchema) => ({ callId, operation: operation ?? name });

const SHOWN = 6;

/** The latest calls of a run that its agent may cite. */
export const citableCalls = (tools: readonly ToolEvidenceSchema[]): { callId: string; operation: string }[] =>
  tools.filter(isProof).slice(-SHOWN).map(cited);

/** `tools` are the calls of the execution that the request names. */
export const citedEvidence = (
  { executionId, evidenceCallIds }: CapabilityUpdateSchema,
  tools: readonly ToolEvidenceSchema[],
): CapabilityStateSchema['evidence'] =>
  [...new Set(evidenceCallIds)].map((callId) => {
    const call = tools.find((tool) => tool.callId === callId && isProof(tool));
    if (call) return { executionId, ...cited(call) };
    throw new Refusal(
      'AGENT_CONFLICT',
      'Capability evidence must identify a successful non-capability tool call in the named execution.',
    );
  });
