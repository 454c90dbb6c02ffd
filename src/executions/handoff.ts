import { ASSISTANT_ID } from '../contracts/agents/assistant.js';
import { conflict } from '../contracts/agents/refusals.js';
import type { HandoffSchema } from '../contracts/executions/execution-outcome.js';
import { HANDOFF_CONTEXT, HANDOFF_REQUEST } from '../contracts/executions/users-words.js';
import { Refusal } from '../contracts/operation.js';
import { jsonBytes } from '../contracts/request.js';
import type { Execution } from './execution.js';
import type { Executions } from './executions.js';

const MAX_HANDOFF_BYTES = 3_500;

/** Only a conversation of the primary assistant can be passed on, and only while it goes on. */
export function requireAssistantTurn(execution: Execution | undefined, purpose: 'Handoff' | 'Routing'): Execution {
  if (execution?.target.id === ASSISTANT_ID && execution.isWorking) return execution;
  throw conflict(`${purpose} requires the active primary assistant conversation.`);
}

/** Notes to whom this turn passes the user's request. The user's words go along whole. */
export function recordHandoff(execution: Execution, target: HandoffSchema['target'], context: string): HandoffSchema {
  const { id, name, kind } = target;
  const handoff: HandoffSchema = {
    target: { id, name, kind },
    prompt: `${HANDOFF_REQUEST}${execution.prompt}${HANDOFF_CONTEXT}${context || 'None'}`,
  };
  if (jsonBytes(handoff) > MAX_HANDOFF_BYTES) {
    throw new Refusal(
      'INVALID_REQUEST',
      'Handoff context exceeds 3500 UTF-8 bytes. Keep constraints concise; if the original request is too long, ask the user to narrow it. Nothing was sent.',
    );
  }
  if (execution.handoff && JSON.stringify(execution.handoff) !== JSON.stringify(handoff)) {
    throw conflict('This turn already has a different handoff. No second request was sent.');
  }
  execution.handoff = handoff;
  execution.evidence?.checkpoint({ urgent: true });
  return handoff;
}

/** The attachments that the request was about: those of the turn, else of the last successful one of its conversation. */
export function attachmentsToCarry<Kind extends 'images' | 'files'>(
  executions: Executions,
  executionId: string,
  kind: Kind,
): Execution[Kind] {
  const execution = executions.find(executionId);
  if (!execution || execution[kind]?.length) return structuredClone(execution?.[kind]);
  const { agentContext: context, target, workspaceDirectory } = execution;
  if (!context) return undefined;
  const all = executions.all();
  const earlier = all
    .slice(0, all.indexOf(execution))
    .findLast(
      (candidate) =>
        candidate.status === 'succeeded' &&
        candidate.target.id === target.id &&
        candidate.workspaceDirectory === workspaceDirectory &&
        candidate.agentContext?.cwd === context.cwd &&
        candidate.agentContext.sessionId === context.sessionId &&
        candidate[kind]?.length,
    );
  return structuredClone(earlier?.[kind]);
}
