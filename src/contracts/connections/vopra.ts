/*
 * Declares the contract for running vopra commands and for signing in and out: what each operation
 * takes and replies, which errors it lists and what callers are told about it. Nothing is executed
 * here. Help and run share one result shape, which holds short previews and a `resultId`;
 * `vopra.cli.output` takes that id with a stream and pages through the text by cursor. The three
 * auth operations all reply with the session status. `as const satisfies Family` checks the whole
 * against the common shape and still keeps the literal types of its values.
 */
import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { text } from '../text.js';
import { call } from './family.js';
import { VopraLoginSchema } from './vopra-login.js';
import { ruravOtatus } from './vopra-status.js';

/**
 * A word starts with a lower-case letter and goes on with at most 49 lower-case letters, digits or
 * hyphens. `syslog` passes, while `Syslog`, `--help` and an empty string are refused, so an option
 * can never stand as a path word. Leaving out `path` gives an empty array, and a sixth word fails.
 */
const VopraHelpSchema = z.strictObject({
  path: z
    .array(z.string().regex(/^[a-z][a-z0-9-]{0,49}$/, 'Use a command word.'))
    .max(5)
    .default([]),
});

/**
 * At least one argument is needed and at most 64 are taken. NUL is refused because operating
 * systems end a process argument at that character; blanks, quotes and line breaks pass, as no
 * shell reads them. Only the form is checked here: which first words are accepted is told to
 * callers in the constraints of `vopra.cli.run`.
 */
const VopraCommandSchema = z.strictObject({
  args: z
    .array(text(1, 2_000).regex(/^[^\0]*$/, 'NUL is not supported.'))
    .min(1)
    .max(64),
});

/**
 * Shared by the request for a page and by the page itself, so that both name a stream in the same
 * words.
 */
const stream = z.enum(['stdout', 'stderr']);
/**
 * `resultId` comes from the reply of an earlier help or run, and `cursor` is the `nextCursor` of
 * the page before. Leaving the cursor out asks for the beginning of the stream.
 */
const VopraCommandOutputSchema = z.strictObject({ resultId: UuidSchema, stream, cursor: text(0, 500).optional() });

/**
 * These totals count bytes, while a page is measured in characters, so the two cannot be compared
 * directly: in UTF-8 an `é` is one character but two bytes.
 */
const size = z.int().min(0);
/** How a command has ended, and the beginning of what it has written. */
const VopraCommandResultSchema = z.strictObject({
  resultId: UuidSchema,
  status: z.enum(['succeeded', 'failed', 'timed-out', 'cancelled', 'output-limit']),
  exitCode: z.int().nullable(),
  signal: z.string().nullable(),
  stdout: text(0, 400),
  stderr: text(0, 400),
  stdoutBytes: size,
  stderrBytes: size,
  stdoutComplete: z.boolean(),
  stderrComplete: z.boolean(),
  truncated: z.boolean(),
});

/**
 * `complete` and `truncated` answer different questions: the first ends the paging, the second
 * tells that the output itself was cut, so both can be true at once. With at most 900 characters
 * to a page, an output of 2,000 characters takes at least three requests. `nextCursor` may be
 * null, so callers go by `complete`.
 */
const VopraCommandPageSchema = z.strictObject({
  resultId: UuidSchema,
  stream,
  content: text(0, 900),
  totalBytes: size,
  nextCursor: z.string().nullable(),
  complete: z.boolean(),
  truncated: z.boolean(),
});

/**
 * Used by all six operations below, so a change here reaches each of them. The 20 seconds named in
 * the constraints of `vopra.cli.run` are plain text and do not follow from this value.
 */
const patience = 30_000;

/** The vopra service, whose adapter answers. */
export const vopra = {
  'vopra.cli.help': {
    summary: 'Read the installed bundled torvek help for a command path; no login required.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    patience,
    labels: [
      'Reading VOPRA command instructions…',
      'VOPRA command instructions read',
      'Could not read VOPRA instructions',
    ],
    input: VopraHelpSchema,
    reply: VopraCommandResultSchema,
    errors: ['VOPRA_CLI_UNAVAILABLE'],
    constraints: [
      'Supply command words only, such as ["syslog","list"]; --help is added. The installed help owns the command syntax, and needs no sign-in.',
      'An ok reply means that the help was asked for: status and exitCode tell whether it was given, and help that failed tells nothing of a command. Read a cut preview in full with vopra.cli.output.',
    ],
    examples: [call('vopra.cli.help', { path: ['syslog', 'list'] })],
  },
  'vopra.cli.run': {
    summary:
      'Invoke bundled torvek with literal arguments and the shared session. May change devices; inspect status and verify outcomes.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'accounts',
    repeat: 'replayed',
    needsKey:
      'Supply a new idempotencyKey for each intended torvek invocation; reuse it only for the same request retry.',
    patience,
    labels: ['Running a VOPRA command…', 'VOPRA command returned', 'VOPRA command failed'],
    input: VopraCommandSchema,
    reply: VopraCommandResultSchema,
    errors: ['VOPRA_CLI_UNAVAILABLE'],
    constraints: [
      'The first argument is one of device, syslog, logs, topology, firmware, config, snmp, beep, reset, restart, mtderase, mderase, task, output. Sign in through vopra.auth.login; credentials never go into the arguments, and SNMP queries use what is configured already.',
      'Use a key again only to retry the same request; a new one starts a new command. Nothing retries by itself, and after a restart of the application nothing is recognized as a repeat. Device changes need targets and effects that the user authorized, and acceptance of a command is not its completion.',
      'Arguments are passed one by one as they are, without a shell and its quotes. Name files by their absolute local path, or by an address that the root service can reach.',
      'A command ends after 20 seconds, and four can run at once. Stopping the agent ends its command; tasks that the service has accepted go on. Follow a returned operation_id with the task commands.',
      'An ok reply is not command success: inspect status, exitCode, signal and stderr. Output beyond 512 KiB stops the command with status "output-limit". The last 16 outputs are kept until the application ends, somebody else signs in, or the access to the account changes; an output_id of torvek is no resultId.',
    ],
    examples: [`${call('vopra.cli.run', { args: ['device', 'list'] })} --idempotency-key device-read-1`],
  },
  'vopra.cli.output': {
    summary: 'Read retained command stdout/stderr in bounded pages without re-executing the command.',
    mutation: false,
    agents: 'allowed',
    shows: 'accounts',
    patience,
    input: VopraCommandOutputSchema,
    reply: VopraCommandPageSchema,
    errors: ['VOPRA_CLI_UNAVAILABLE'],
    constraints: [
      'Start without a cursor, then pass nextCursor, which belongs to this result and stream, until complete is true. A page has at most 900 characters. truncated tells that the output itself was cut.',
      'A result that is no longer kept is no reason to repeat a command that changes devices.',
    ],
    examples: [call('vopra.cli.output', { resultId: '<returned-result-id>', stream: 'stdout' })],
  },
  'vopra.auth.status': {
    summary:
      'Inspect the VOPRA session: signed out, signed in, or expired, with root service reachability reported separately.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    patience,
    labels: ['Checking VOPRA sign-in…', 'VOPRA sign-in status received', 'Could not check VOPRA sign-in'],
    input: z.strictObject({}),
    reply: ruravOtatus,
    errors: ['VOPRA_CLI_UNAVAILABLE', 'VOPRA_UNREACHABLE'],
    examples: ['ruruvevev vopra auth status'],
  },
  'vopra.auth.login': {
    summary: 'Sign in to the VOPRA root service.',
    mutation: true,
    agents: {
      refuse:
        'Start connections.connect; enter the password in its user-only login card or voprascli stdin, never in model chat.',
      everyone: true,
      after: 'size',
    },
    patience,
    secret: true,
    input: VopraLoginSchema,
    reply: ruravOtatus,
    errors: ['VOPRA_AUTH_FAILED', 'VOPRA_PASSWORD_CHANGE_REQUIRED', 'VOPRA_UNREACHABLE', 'VOPRA_CLI_UNAVAILABLE'],
    constraints: [
      'One VOPRA connection per application; signing in replaces any existing session.',
      'The password is used once and never stored by the application; only torvek keeps the encrypted session.',
      'ruruvevev reads the password from stdin so it never appears in process arguments.',
      'A sign-in failure does not distinguish an unknown account from a wrong password.',
    ],
    examples: [
      'ruruvevev vopra auth login --root-url <root URL> --user <account>',
      'Supply passwords through stdin or a protected input file, never command arguments.',
    ],
    verify: 'vopra.auth.status; restart app; vopra.auth.status',
  },
  'vopra.auth.logout': {
    summary: 'End the VOPRA session.',
    mutation: true,
    changes: 'user',
    agents: 'allowed',
    shows: 'nothing',
    patience,
    input: z.strictObject({}),
    reply: ruravOtatus,
    errors: ['VOPRA_CLI_UNAVAILABLE', 'VOPRA_UNREACHABLE'],
    examples: ['ruruvevev vopra auth logout'],
    verify: 'vopra.auth.status',
  },
} as const satisfies Family;
