import { OUTPUT_INTENT_POLICY } from '../executions/output-intent.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import {
  OutputGroupsResultSchema,
  OutputGroupsSchema,
  OutputListResultSchema,
  OutputListSchema,
} from './output-listing.js';
import {
  OutputPreviewResultSchema,
  OutputPreviewSchema,
  OutputReadResultSchema,
  OutputReadSchema,
  OutputStatResultSchema,
  OutputStatSchema,
} from './output-reading.js';
import {
  OutputCleanResultSchema,
  OutputCleanSchema,
  OutputDeleteResultSchema,
  OutputDeleteSchema,
  OutputRevealResultSchema,
  OutputSaveAsResultSchema,
  OutputSaveAsSchema,
} from './output-removal.js';
import { OutputWriteResultSchema } from './output-result.js';
import { OutputPublishSchema } from './output-write.js';

/** What takes files away or out of the application. */
export const usersOnly = {
  refuse: 'Only the user can delete outputs through Output or CLI.',
  everyone: true,
  after: 'everything',
} as const;

export const outputs = {
  'output.write': {
    summary: 'Publish a text, an interactive report or an Office document in the shared output folder.',
    mutation: true,
    agents: {
      refuse: "Use write_output to preserve this execution's output attribution.",
      code: 'INVALID_REQUEST',
      after: 'everything',
    },
    shows: 'nothing',
    repeat: 'receipted',
    needsKey: 'Supply a unique --idempotency-key; reuse it only for the same write request.',
    labels: ['Saving a report…', 'Report saved', 'Could not save the report'],
    input: OutputPublishSchema,
    reply: OutputWriteResultSchema,
    errors: ['OUTPUT_PATH_INVALID', 'OUTPUT_NOT_FOUND', 'OUTPUT_MATCH_CONFLICT', 'OUTPUT_WRITE_FAILED'],
    constraints: [
      'override creates a file or replaces it whole; append, prepend and edit need one. The version before goes to archivePath, which is kept. Text files hold up to 1 MiB of UTF-8; larger ones than a request are built with append.',
      'The same request with the same key returns its first result, even after the file has changed; another request with that key is refused.',
      'A path ending in .ui.json is checked as an interactive report. Append and prepend add to a saved report when both name the same source. Word and PowerPoint files are made from artifact; other Office text is refused.',
      OUTPUT_INTENT_POLICY,
    ],
    examples: [
      `ruruvevev output write '{"path":"notes/summary.md","content":"# Summary"}' --idempotency-key summary-1`,
      `ruruvevev output write '{"path":"notes/summary.md","mode":"edit","find":"draft","content":"final"}' --idempotency-key summary-2`,
      'Input: {"path":"plan.docx","artifact":{"format":"docx","title":"Plan","blocks":[{"type":"paragraph","text":"First steps"}]}}',
    ],
    verify: 'output.read with the same path; verify content/hash and inspect execution.status separately.',
  },
  'output.stat': {
    summary: 'Read the size and the SHA-256 of one output file.',
    mutation: false,
    agents: 'allowed',
    shows: 'outputs',
    input: OutputStatSchema,
    reply: OutputStatResultSchema,
    errors: ['OUTPUT_PATH_INVALID', 'OUTPUT_NOT_FOUND'],
    examples: [`ruruvevev call output.stat '{"path":"notes/summary.md"}'`],
  },
  'output.clean': {
    summary: 'Delete all files of one output group, in two steps.',
    mutation: true,
    agents: usersOnly,
    input: OutputCleanSchema,
    reply: OutputCleanResultSchema,
    errors: [],
    constraints: [
      'User only. The first call counts the files and returns a token; a second one with confirm true, the same agentId and the token moves them to deleted/.',
      'When one of them has changed since, nothing moves. Files that came later stay.',
    ],
    examples: [
      `ruruvevev call output.clean '{"agentId":"<agentId>"}'`,
      `ruruvevev call output.clean '{"agentId":"<agentId>","confirm":true,"token":"<token>"}'`,
    ],
  },
  'output.saveAs': {
    summary: 'Copy an output file to a place outside the output folder.',
    mutation: true,
    agents: usersOnly,
    patience: LONG_WAIT_MS, // the user may have to choose a place first
    input: OutputSaveAsSchema,
    reply: OutputSaveAsResultSchema,
    errors: [],
    constraints: [
      'User only. Without a destination the application asks for one; saved is false when the user cancels.',
      'The destination is an absolute path in a folder that exists. A file that stands there is replaced.',
    ],
    examples: [`ruruvevev call output.saveAs '{"path":"notes/summary.md","destination":"/home/me/summary.md"}'`],
  },
  'output.reveal': {
    summary: "Show an output file in the computer's file manager.",
    mutation: false,
    agents: usersOnly,
    input: OutputStatSchema,
    reply: OutputRevealResultSchema,
    errors: [],
    constraints: ['User only.'],
    examples: [`ruruvevev call output.reveal '{"path":"notes/summary.md"}'`],
  },
  'output.delete': {
    summary: 'Delete one output file. It is moved to deleted/ and kept there.',
    mutation: true,
    agents: usersOnly,
    input: OutputDeleteSchema,
    reply: OutputDeleteResultSchema,
    errors: ['OUTPUT_PATH_INVALID', 'OUTPUT_NOT_FOUND', 'OUTPUT_MATCH_CONFLICT', 'OUTPUT_WRITE_FAILED'],
    constraints: ['User only. A file that has changed since its SHA-256 was read is not deleted.'],
    examples: [
      `ruruvevev call output.delete '{"path":"notes/summary.md","expectedSha256":"d472979042ac41639fc5e45fc55464aaeefa9ec20e264099ebb7ebed728e9487","confirm":true}'`,
    ],
  },
  'output.read': {
    summary: 'Read a text file of the output folder in pages.',
    mutation: false,
    agents: 'allowed',
    shows: 'work',
    labels: ['Reading a saved report…', 'Saved report read', 'Could not read the report'],
    effect: ({ attribution }: OutputReadResultSchema) =>
      attribution && { kind: 'output-read', agentId: attribution.agentId, executionId: attribution.executionId },
    input: OutputReadSchema,
    reply: OutputReadResultSchema,
    errors: ['OUTPUT_PATH_INVALID', 'OUTPUT_NOT_FOUND', 'OUTPUT_WRITE_FAILED'],
    constraints: [
      'Pages hold at most 700 characters. Pass nextCursor until complete is true; all pages are of the version that the first one found.',
      'attribution and revision are null when the file is not as it was published. Only UTF-8 text up to 1 MiB can be read.',
    ],
    examples: [
      'ruruvevev output read --path notes/summary.md',
      'ruruvevev output read --path notes/summary.md --cursor <nextCursor>',
    ],
  },
  'output.preview': {
    summary: 'Read the bytes of a web page, a text or a picture of the output folder in chunks.',
    mutation: false,
    agents: 'allowed',
    shows: 'work',
    input: OutputPreviewSchema,
    reply: OutputPreviewResultSchema,
    errors: ['OUTPUT_PATH_INVALID', 'OUTPUT_NOT_FOUND', 'OUTPUT_WRITE_FAILED'],
    constraints: [
      'Chunks hold 4,096 bytes of one version. Start without a cursor, then pass the cursor with nextOffset. Files up to 10 MiB.',
      'The last eight previews stay open; deleting files ends them all.',
    ],
    examples: [`ruruvevev call output.preview '{"path":"notes/summary.md"}'`],
  },
  'output.groups': {
    summary: 'List whose files the output folder holds.',
    mutation: false,
    agents: 'allowed',
    shows: 'names',
    input: OutputGroupsSchema,
    reply: OutputGroupsResultSchema,
    errors: ['OUTPUT_PATH_INVALID', 'OUTPUT_WRITE_FAILED'],
    constraints: [
      'Ten groups to a page. null stands for files of no agent, "__removed__" for those kept of agents that no longer exist.',
    ],
    examples: [`ruruvevev call output.groups '{}'`],
  },
  'output.list': {
    summary: 'Browse one directory of shared outputs in bounded pages.',
    mutation: false,
    agents: 'allowed',
    shows: 'outputs',
    labels: ['Finding saved reports…', 'Saved reports listed', 'Could not list saved reports'],
    input: OutputListSchema,
    reply: OutputListResultSchema,
    errors: ['OUTPUT_PATH_INVALID', 'OUTPUT_NOT_FOUND', 'OUTPUT_WRITE_FAILED'],
    constraints: [
      'Pages hold up to ten entries. Pass nextCursor with the same directory, filter and flat until complete is true; all pages show the folder as the first one found it.',
    ],
    examples: [
      'ruruvevev output list --directory syslog',
      `ruruvevev call output.list '{"flat":true,"agentId":"<agentId>"}'`,
    ],
  },
} as const satisfies Family;
