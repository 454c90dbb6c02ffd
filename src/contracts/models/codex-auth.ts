import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';

/** How the sign-in stands and how its latest attempt went. It never holds a token. */
export const CodexAuthStatusSchema = z.strictObject({
  provider: z.literal('openai-codex'),
  signedIn: z.boolean(),
  state: z.enum(['idle', 'starting', 'waiting', 'succeeded', 'cancelled', 'failed']),
  /** The latest attempt; it stays when that has ended. */
  loginId: UuidSchema.nullable(),
  /** The address that the user has to open. */
  url: text(0, 4_096).nullable(),
  /** The code that the user has to type at `url`. */
  userCode: text(0, 100).nullable(),
  /** The question for the browser's callback address, while it waits for an answer. */
  promptId: UuidSchema.nullable(),
  message: text(0, 500),
});
export type CodexAuthStatusSchema = z.output<typeof CodexAuthStatusSchema>;

export const CodexLoginSchema = z.strictObject({ method: z.enum(['browser', 'device_code']).default('browser') });
export type CodexLoginSchema = z.output<typeof CodexLoginSchema>;

export const CodexSubmitSchema = z.strictObject({
  loginId: UuidSchema,
  promptId: UuidSchema,
  value: text(1, 4_096),
});
export type CodexSubmitSchema = z.output<typeof CodexSubmitSchema>;

export const CodexCancelSchema = z.strictObject({ loginId: UuidSchema });
export type CodexCancelSchema = z.output<typeof CodexCancelSchema>;

export const CodexRefreshSchema = z.strictObject({ refreshed: z.boolean(), message: text(0, 500) });
export type CodexRefreshSchema = z.output<typeof CodexRefreshSchema>;

const constraints = [
  "These operations handle only the Codex subscription, provider openai-codex. Tokens stay in the application's own sign-in store and never reach settings or operation results. A sign-in of another program on this computer is neither imported nor changed.",
  'Sign-in runs in the background for at most ten minutes and needs a person at a browser: poll provider.auth.status. Starting again while an attempt is pending returns that attempt. Cancelling it or closing the application stops it. loginId and promptId make outdated submissions fail.',
  'After provider.models.refresh, read provider.models and configure only an id that it lists. No neighbouring version is substituted and nothing falls back to billing by API key. provider.check proves one configured profile with a real request.',
];

const repeatable = [
  ...constraints,
  'An optional idempotency key (1 to 80 letters, digits, "_" or "-") replays the first response for the same operation and input, also to concurrent retries and after the attempt has ended. The same key with anything else is refused. A new attempt needs a new key; without a key nothing is replayed.',
  'Replay keeps a SHA-256 digest of the request and the first response in memory, never the callback text. It holds 256 keys, shared with execution.start and provider.check, until the application restarts; then it refuses new keys before any work. After a restart inspect the status instead of sending an old callback again. Keys must not carry secrets.',
  'A replayed login shows old progress, and a successful submit says that the answer was taken, not that sign-in succeeded: only provider.auth.status tells the outcome. The Configuration screen retries a lost reply once with the same key; command-line callers repeat their key themselves.',
];

const plain = {
  agents: 'allowed',
  shows: 'nothing',
  input: z.strictObject({}),
  reply: CodexAuthStatusSchema,
  errors: [],
  constraints,
  patience: LONG_WAIT_MS,
} as const;

export const codexAuth = {
  'provider.auth.status': {
    ...plain,
    summary: 'Inspect Codex subscription sign-in and login progress without revealing tokens.',
    mutation: false,
    examples: ["ruruvevev call provider.auth.status '{}'"],
  },
  'provider.auth.login': {
    ...plain,
    summary: 'Start Codex subscription sign-in. Returns progress; the user completes account login in a browser.',
    mutation: true,
    changes: 'user',
    repeat: 'replayed',
    input: CodexLoginSchema,
    constraints: repeatable,
    examples: [`ruruvevev call provider.auth.login --idempotency-key login-1 '{"method":"browser"}'`],
  },
  'provider.auth.submit': {
    ...plain,
    summary:
      'Submit a manual browser callback to the current Codex login prompt. Use CLI stdin or Configuration; never send the code through Agent chat.',
    mutation: true,
    agents: {
      refuse: 'Complete login in Configuration or CLI stdin; authorization codes must not pass through Agent chat.',
      code: 'INVALID_REQUEST',
      everyone: true,
      after: 'size',
    },
    repeat: 'replayed',
    secret: true,
    input: CodexSubmitSchema,
    constraints: repeatable,
    examples: ['ruruvevev call provider.auth.submit --idempotency-key callback-1 --stdin'],
  },
  'provider.auth.cancel': {
    ...plain,
    summary: 'Cancel the identified pending Codex login without removing an existing login.',
    mutation: true,
    changes: 'user',
    input: CodexCancelSchema,
    examples: [`ruruvevev call provider.auth.cancel '{"loginId":"<login UUID>"}'`],
  },
  'provider.auth.logout': {
    ...plain,
    summary: 'Remove Application Codex login. New executions require sign-in; in-flight requests may finish.',
    mutation: true,
    changes: 'user',
    examples: ["ruruvevev call provider.auth.logout '{}'"],
  },
  'provider.models.refresh': {
    ...plain,
    summary: 'Refresh the Codex model catalog over the network; does not prove account access to every listed model.',
    mutation: true,
    changes: 'own',
    reply: CodexRefreshSchema,
    examples: ["ruruvevev call provider.models.refresh '{}'"],
  },
} as const satisfies Family;
