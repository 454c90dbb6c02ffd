/*
 * Follows log lines from their source to saved knowledge in two ways: an agent works through a
 * file with its tools, and a batch from VOPRA is collected and saved by direct calls to the host.
 * In the first test the scripted model builds its next call from the result it has just read, so
 * ids pass from one tool to the next, and a second run reads back what the first one saved. The
 * second test collects the same record twice to see that the earlier result is found again.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Answer, ScriptedRequest } from '../kit/scripted-provider.js';
import type { SeenMessage } from '../kit/scripted-provider-requests.js';
import { openNetwork, signIn } from './open-network.js';

/**
 * The header times of the first two lines are one second apart, but the bracketed device times run
 * from 03:04:06 to 03:04:36. The 30 seconds expected at the end of the test come from the
 * bracketed ones.
 */
const log = [
  '<189>Jan  2 03:04:07 root-1 syslogd: [sw-1] [2026-01-02T03:04:06+08:00] Link Status: Port8 link is down.',
  '<189>Jan  2 03:04:08 root-1 syslogd: [sw-1] [2026-01-02T03:04:36+08:00] Link Status: Port8 link is up, duplex=Full, speed=1000',
  '<134>Jan  2 03:04:10 root-1 collector: read 10 rows',
].join('\n');

/**
 * Unwraps the `data` of a tool result. The answers of `site_history_overview` have no such wrapper
 * and are parsed directly below.
 */
const dataIn = ({ text }: SeenMessage) => JSON.parse(text).data;
const call = (name: string, args: object): Answer => [{ call: name, arguments: { ...args } }];
const operate = (operation: string, input: object) => call('ruruvevev', { operation, input });

test('an agent reviews a log with its four tools, and a later run tells what happened to a port', async () => {
  const { data, createAgent, begin, ended, provider } = await openNetwork();
  const { workspaceDirectory } = await data('settings.get', {});
  await writeFile(join(workspaceDirectory ?? '', 'site.log'), log);
  const agent = await createAgent({ name: 'Historian', bundledSkills: ['query-site-history'] });

  const keep = { retentionDecision: 'keep', value: 'behavior-change', reason: 'The port was down for 30 s' };
  const routine = { retentionDecision: 'discard', reason: 'Routine' };
  const ignore = { patternDecision: 'ignore', reason: 'Routine', comparedPatternIds: [] };
  // Kept outside the steps because the third step needs the id that the second one read.
  let runId = '';
  // One function for each model request, taken in order. They are functions because the ids are
  // not known until the results arrive.
  const steps: ((request: ScriptedRequest) => Answer)[] = [
    () => operate('syslog.analyze', { path: 'site.log' }),
    ({ messages }) => {
      runId = dataIn(messages.at(-1) as SeenMessage).runId;
      return call('syslog_review_batch', { runId });
    },
    ({ messages }) => {
      const { observations, items } = dataIn(messages.at(-1) as SeenMessage);
      // One observation names both the later event and the one before it, which gives the pair of
      // link messages. With `e3` the evidence covers all three log lines.
      const [{ eventId, previousEventId }] = observations;
      const evidence = [
        { eventId: previousEventId, ...keep },
        { eventId, ...keep },
        { eventId: 'e3', ...routine },
      ];
      const decisions = [{ candidateId: items[0].candidateId, ...ignore }];
      return call('syslog_save_batch', { runId, evidence, decisions, idempotencyKey: 'first' });
    },
    ({ messages }) => [{ text: dataIn(messages.at(-1) as SeenMessage).status }],
  ];
  // Once the steps are used up, a further request gets status 400 instead of a made-up answer. The
  // handler reads the same array later, so pushing new steps is enough to script the second run.
  provider.otherwise((request) => steps.shift()?.(request) ?? { status: 400 });
  const review = await ended(await begin(agent, 'Review site.log.'));
  expect(review.outputPreview).toBe('complete');

  steps.push(
    () => call('site_history_overview', {}),
    ({ messages }) => {
      const overview = JSON.parse(messages.at(-1)?.text ?? '');
      // Two of the three events were kept; the routine one was discarded and does not count.
      expect(overview.savedEvents).toMatchObject({ last1Days: 2 });
      // The range is the whole day in the log's own offset, +08:00, so both kept events at 03:04
      // fall inside it.
      return call('site_history_overview', { since: '2026-01-02T00:00:00+08:00', until: '2026-01-03T00:00:00+08:00' });
    },
    ({ messages }) => {
      const overview = JSON.parse(messages.at(-1)?.text ?? '');
      expect([overview.events.data.total, overview.collectedEvents.data.total]).toEqual([2, 0]);
      return call('site_history_details', { eventId: overview.events.data.items[0].eventId });
    },
    ({ messages }) => {
      // `content` is itself JSON text inside the JSON result, hence the second parse.
      const { attributes, time } = JSON.parse(dataIn(messages.at(-1) as SeenMessage).content);
      return [{ text: `${attributes.interface} was ${time.previousState} for ${time.elapsedSeconds} s` }];
    },
  );
  expect((await ended(await begin(agent))).outputPreview).toBe('Port8 was down for 30 s');
});

test('a batch from the service is collected, reviewed and recognised when it comes again', async () => {
  const record = { Appname: 'store', Hostname: 'root-1', Message: 'The disk is lost', Severity: 2, Timestamp: 'now' };
  const { data, ask, tool } = await openNetwork({ answers: { 'syslog list': [record] } });
  // `ask` hands back the whole reply, so the failure before the sign in can be compared. `data` is
  // used where a result is expected.
  expect(await ask('syslog.collect', {})).toMatchObject({ error: { code: 'EXECUTION_FAILED' } });
  await data('vopra.auth.login', signIn);
  const first = await data('syslog.collect', {});
  // A collection can also answer without a `runId`. Throwing here fails the test and narrows the
  // type for the save below.
  if (!('runId' in first)) throw new Error('Nothing was saved yet.');
  const listed = (await tool.commands()).find(({ args }) => args[0] === 'syslog');
  expect(listed?.args).toEqual(['syslog', 'list', '--number', '1000', '--format', 'json']);

  const reason = 'Look at it';
  const save = {
    runId: first.runId,
    evidence: [{ eventId: 'e1', retentionDecision: 'keep' as const, value: 'suspicious' as const, reason }],
    decisions: [{ candidateId: 'c1', patternDecision: 'defer' as const, reason, comparedPatternIds: [] }],
  };
  const saved = await data('syslog.save', save, { idempotencyKey: 'k' });
  // The record is the same and its batch is already saved, so the answer carries the earlier save
  // result instead of asking for new decisions.
  expect(await data('syslog.collect', {})).toMatchObject({ status: 'reused', saved });
  // The collection's source id doubles as an alias in the `vopra` namespace, and from there the
  // saved event is reached. Its summary is put together from the record: `Appname` store,
  // `Hostname` root-1, then the message.
  const startAlias = { namespace: 'vopra', value: first.collection.sourceRootId };
  const site = await data('ontology.traverse', { startAlias });
  expect(site.observations).toMatchObject([{ summary: '[store/root-1] The disk is lost' }]);
});
