import { type Family, LONG_WAIT_MS } from '../operation.js';
import {
  ExecutionCancelSchema,
  ExecutionOutputSchema,
  ExecutionSelectSchema,
  ExecutionStartSchema,
} from './execution.js';
import { ExecutionPageSchema, ExecutionTextSchema } from './execution-history.js';
import { ExecutionListSchema } from './execution-list.js';
import { ExecutionMessageSchema, MessageReceiptSchema } from './execution-message.js';
import { ExecutionOutcomeSchema } from './execution-outcome.js';

/** An agent that creates agents tries them out. */
const trial = ({ target, id: executionId, status }: ExecutionOutcomeSchema) =>
  ({ kind: 'trial', agentId: target.id, executionId, status }) as const;

export const execution = {
  'execution.list': {
    summary: 'List retained Agent executions in the selected workspace, including interrupted work after restart.',
    mutation: false,
    agents: 'allowed',
    shows: 'agents',
    patience: LONG_WAIT_MS,
    input: ExecutionListSchema,
    reply: ExecutionPageSchema,
    errors: ['AGENT_NOT_FOUND', 'AGENT_STORAGE_FAILED'],
    constraints: [
      'Pages hold five summaries, the newest first. Records survive restarts until their Agent is deleted; provider checks leave none.',
      'incomplete counts execution folders without a readable record. Interrupted work is never started again by itself.',
    ],
    examples: [`ruruvevev call execution.list '{"agentId":"dar-idovad"}'`],
  },
  'execution.output': {
    summary: 'Read the answer of an execution in pages, while it runs or afterwards.',
    mutation: false,
    agents: 'allowed',
    shows: 'work',
    patience: LONG_WAIT_MS,
    input: ExecutionOutputSchema,
    reply: ExecutionTextSchema,
    errors: ['EXECUTION_NOT_FOUND', 'AGENT_CONFLICT', 'AGENT_STORAGE_FAILED'],
    constraints: [
      'Pages hold at most 900 characters. Pass nextCursor until complete is true, which is about the retained text and not about the work: read status as well.',
      'A cursor continues the text as it was when that reading began. Read again without a cursor to see what a running execution has added.',
      'truncated means that the execution wrote more than the 64,000 bytes that are retained.',
    ],
    examples: [
      'ruruvevev execution output --id <executionId>',
      'ruruvevev execution output --id <executionId> --cursor <nextCursor>',
    ],
  },
  'execution.message': {
    summary:
      'Add plain text to a running execution. steer reaches the Agent at its next step, followUp once its present work is finished.',
    mutation: true,
    agents: { refuse: 'Only the user can submit conversation input.', everyone: true },
    shows: 'nothing',
    repeat: 'replayed',
    patience: LONG_WAIT_MS,
    input: ExecutionMessageSchema,
    reply: MessageReceiptSchema,
    errors: [],
    constraints: [
      'User only. The execution must run in the selected workspace; it takes at most 32 messages.',
      'Choose a new messageId for each message. The same message sent again returns its receipt and is not queued twice.',
      'delivered means that the text has reached the model, not that it was followed. Text that has not arrived when the execution ends is cancelled and never sent later.',
    ],
    examples: [
      `ruruvevev call execution.message '{"executionId":"EXECUTION_UUID","messageId":"<new UUID>","mode":"steer","text":"Use the second report."}'`,
    ],
  },
  'execution.start': {
    summary:
      "Start an Agent's work and return at once. A conversation continues the Agent's selected chat; an activation runs its saved task.",
    mutation: true,
    changes: 'work',
    agents: { refuse: 'Use the visible handoff workflow; task account selection belongs to the user.' },
    shows: 'nothing',
    needs: ['workspace', 'selections'],
    repeat: 'replayed',
    tells: 'session',
    patience: LONG_WAIT_MS,
    effect: trial,
    input: ExecutionStartSchema,
    reply: ExecutionOutcomeSchema,
    errors: [
      'AGENT_CONFLICT',
      'PROVIDER_CREDENTIAL_MISSING',
      'MODEL_UNAVAILABLE',
      'EXECUTION_BUSY',
      'RUNTIME_UNAVAILABLE',
    ],
    constraints: [
      'The reply says only that the work has begun: follow it with execution.status and execution.output.',
      'An Agent runs one execution at a time. Its name and kind are taken from the registry, whatever the target says.',
      'A conversation needs the current session as expectedSessionId, null for the first turn; read it with agents.state. Another session refuses the start, and nothing is sent.',
      'An activation without a prompt runs the saved defaultTask.',
      'files are stored in work/uploads of the Agent and stay there. A refused start puts back what it has replaced.',
      'Without connectionIds the Agent gets its own accounts. A named account that it may not use is left out with a warning, and none takes its place.',
      'An optional idempotency key returns the first reply to the same request until the application restarts.',
    ],
    examples: [
      "ruruvevev execution start --intent activation --prompt 'Reply with hello' --idempotency-key example-1",
      "ruruvevev execution start --prompt 'Continue' --target dar-idovad --expected-session-id <currentSessionId>",
      'ruruvevev execution start --target <agentId> --kind agent --intent activation',
      'ruruvevev call execution.start --stdin < request-input.json',
    ],
    verify: 'execution.status with the returned id',
  },
  'execution.status': {
    summary: 'Inspect one execution, or the latest: its state, what it runs with and the beginning of its answer.',
    mutation: false,
    agents: 'allowed',
    shows: 'work',
    patience: LONG_WAIT_MS,
    effect: trial,
    input: ExecutionSelectSchema,
    reply: ExecutionOutcomeSchema,
    errors: ['EXECUTION_NOT_FOUND'],
    examples: ['ruruvevev execution status', 'ruruvevev execution status --id <executionId>'],
  },
  'execution.cancel': {
    summary: 'Request cancellation and report the confirmed terminal state of the execution.',
    mutation: true,
    changes: 'run',
    agents: 'allowed',
    shows: 'work',
    patience: LONG_WAIT_MS,
    input: ExecutionCancelSchema,
    reply: ExecutionOutcomeSchema,
    errors: ['EXECUTION_NOT_FOUND'],
    constraints: [
      'Reports the confirmed terminal state, not the request to cancel.',
      'A cancelled execution keeps whatever partial output it produced.',
    ],
    examples: ['ruruvevev execution cancel --id <executionId>'],
    verify: 'execution.status with the same id',
  },
} as const satisfies Family;
