import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { ruleWith } from './catalogue/rule.fixture.js';
import { openLab } from './syslog-lab.fixture.js';

const refusal = (detail: string) =>
  expect.objectContaining({ code: 'INVALID_REQUEST', detail: expect.stringContaining(detail) });
const EXPIRED = 'Analysis expired or outside this workspace.';

test('a log is read, judged and kept, and asked about later', async () => {
  const lab = openLab();
  const { runId, summary } = await lab.analyze();
  expect(summary).toMatchObject({ nonblankLines: 8, parsed: 7, invalid: 1, candidateCount: 2, modelCalls: 0 });

  const review = await lab.syslog.pages.review(lab.workspace, { runId });
  expect(review).toMatchObject({ total: 2, observedChangeCount: 1, complete: true });
  expect(review.observations).toMatchObject([{ eventId: 'e3', previousEventId: 'e2', state: 'up' }]);
  const saved = await lab.save(await lab.judgeAll(runId));
  expect(saved).toMatchObject({ status: 'complete', retainedEvents: 4, unselectedEvents: 4 });

  await lab.restart();
  const { evidence } = JSON.parse(readFileSync(join(lab.workspace, saved.path), 'utf8'));
  const kept = evidence.map(({ raw }: { raw: string }) => raw);
  expect(kept).toContain('<131>Jan  2 03:04:12 root-1 store: the disk 3 is lost');
  const { total, items } = await lab.syslog.historyQuery(lab.workspace, { service: 'poll', limit: 8 });
  expect([total, items[0]?.eventType]).toEqual([1, 'service.availability_changed']);
});

test.each([
  '/tmp/a.log',
  'C:\\a.log',
  '../a.log',
  '.ruravo/a.log',
  'x/.cache/a.log',
  'x/agents/a.log',
  'node_modules/a.txt',
  'logs/a.LOG',
  'logs/hidden.log', // a link to a private file
])('%s is none of the logs that may be read', async (path) => {
  const { workspace, syslog } = openLab();
  mkdirSync(join(workspace, '.private'));
  writeFileSync(join(workspace, '.private/a.log'), 'secret');
  symlinkSync(join(workspace, '.private/a.log'), join(workspace, 'logs/hidden.log'));
  await expect(syslog.analyze(workspace, { path })).rejects.toEqual(refusal('Use an authorized workspace-relative'));
});

test('a link cannot lead out of the workspace', async () => {
  const [{ workspace, syslog }, other] = [openLab(), openLab()];
  symlinkSync(join(other.workspace, 'logs/root.log'), join(workspace, 'logs/other.log'));
  await expect(syslog.analyze(workspace, { path: 'logs/other.log' })).rejects.toEqual(
    refusal('Input resolves outside'),
  );
});

test('an analysis that fails or is stopped leaves the one before, and a new one takes its place', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const inspect = () => lab.syslog.pages.inspect(lab.workspace, { runId, view: 'events' });
  const { nextCursor, complete } = await inspect();
  expect([nextCursor, complete]).toEqual([null, true]);

  writeFileSync(join(lab.workspace, 'logs/bytes.log'), Buffer.from([0xff]));
  await expect(lab.syslog.analyze(lab.workspace, { path: 'logs/bytes.log' })).rejects.toEqual(
    refusal('Analysis failed'),
  );
  const stopped = AbortSignal.abort();
  await expect(lab.syslog.analyze(lab.workspace, { path: 'logs/root.log' }, stopped)).rejects.toEqual(
    refusal('cancelled'),
  );
  expect(await inspect()).toMatchObject({ total: 8 });

  const next = lab.analyze();
  await expect(lab.analyze()).rejects.toEqual(refusal('Analysis already active'));
  await next;
  await expect(inspect()).rejects.toEqual(refusal(EXPIRED));
});

test('whoever asks about a run while another takes its place is answered or told so', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const asked: Promise<unknown>[] = [];
  let isDone = false;
  const next = lab.analyze().then(() => {
    isDone = true;
  });
  while (!isDone) {
    asked.push(lab.syslog.pages.inspect(lab.workspace, { runId, view: 'events' }));
    asked.at(-1)?.catch(() => {});
    await wait(1);
  }
  await next;
  const ends = await Promise.allSettled(asked);
  for (const end of ends) if (end.status === 'rejected') expect(end.reason).toEqual(refusal(EXPIRED));
});

test('a cursor leads on for its own question only, and as long as the run is there', async () => {
  const lab = openLab(Array.from({ length: 20 }, (_, line) => `event ${line}`).join('\n'));
  const { runId } = await lab.analyze();
  const inspect = (input: object) => lab.syslog.pages.inspect(lab.workspace, { runId, view: 'events', ...input });
  const first = await inspect({});
  expect([first.total, first.items.length, first.complete]).toEqual([20, 8, false]);
  const cursor = first.nextCursor ?? '';
  for (let time = 0; time < 2; time++) expect((await inspect({ cursor })).items[0]?.id).toBe('e9');
  await expect(inspect({ cursor, eventType: 'x' })).rejects.toEqual(refusal('Invalid cursor for this run/filter.'));
  await expect(inspect({ view: 'groups', eventType: 'x' })).rejects.toEqual(refusal('Group view does not accept'));
  await expect(lab.syslog.pages.review(lab.workspace, { runId, cursor })).rejects.toEqual(
    refusal('Invalid review cursor.'),
  );
  const again = await lab.analyze();
  await expect(inspect({ runId: again.runId, cursor })).rejects.toEqual(refusal('Invalid cursor'));
});

test('what was decided about a candidate is told when the same evidence comes again', async () => {
  const lab = openLab();
  const review = async () => {
    const { runId } = await lab.analyze();
    return lab.syslog.pages.review(lab.workspace, { runId });
  };
  const { runId, items } = await review();
  expect(items[0]?.priorDecision).toBeNull();
  await lab.save({ ...(await lab.judgeAll(runId)), groups: [], finalize: false }, 'first');
  const prior = { patternDecision: 'ignore', reason: 'Seen', receiptId: 'user:first' };
  expect((await review()).items.map(({ priorDecision }) => priorDecision)).toEqual([prior, prior]);
});

test('a rule of the workspace holds from its proof on, until it is rolled back', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const act = (input: Parameters<typeof lab.syslog.catalog>[1]) => lab.syslog.catalog(lab.workspace, input);
  const { proposalId = '' } = await act({ action: 'propose', rule: ruleWith() });
  expect(await act({ action: 'propose', rule: ruleWith() })).toEqual({ version: '1.0.0', proposalId });
  const validate = () => act({ action: 'validate', proposalId, runId });
  const { validationId = '', matched } = await validate();
  expect(matched).toBe(2);

  const activate = { action: 'activate', proposalId, expectedVersion: '1.0.0' } as const;
  await expect(act({ ...activate, validationId: 'x' })).rejects.toEqual(refusal('Validate this exact proposal'));
  const { version } = await act({ ...activate, validationId });
  expect(await act({ action: 'inspect', offset: 0 })).toMatchObject({
    ...{ version, versions: [version, '1.0.0'], nextOffset: null },
    items: [{ proposalId, active: true }],
  });

  const { syslog, workspace } = lab;
  await expect(syslog.reclassify(workspace, { runId, expectedVersion: '1.0.0' })).rejects.toEqual(
    refusal('Catalog changed'),
  );
  const again = await syslog.reclassify(workspace, { runId, expectedVersion: version });
  expect(again).toMatchObject({ previousRunId: runId, inputEvents: 8, unresolvedEvents: 2 });
  const shown = { runId: again.runId, view: 'events', eventType: 'rows.read' } as const;
  expect(await syslog.pages.inspect(workspace, shown)).toMatchObject({ total: 2, items: [{ id: 'e5' }, { id: 'e6' }] });

  await act({ action: 'rollback', expectedVersion: version, targetVersion: '1.0.0' });
  expect(await act({ action: 'inspect', offset: 0 })).toMatchObject({ version: '1.0.0', items: [{ active: false }] });
});

const record = (message: string, Severity = 6) => ({
  ...{ Appname: 'store', Hostname: 'root-1', Message: message, Severity, Timestamp: '2026-01-02T03:04:05Z' },
});

test('a batch that was reviewed to its end is recognised, under the same rules and from the same root only', async () => {
  const lab = openLab();
  const records = [
    record('the disk 3 is lost', 2),
    { ...record('service poll is inactive'), Appname: 'service_inactive' },
  ];
  const first = await lab.collect(records);
  if (!('runId' in first)) throw new Error('Nothing was saved yet.');
  const judged = await lab.judgeAll(first.runId);
  await lab.save({ ...judged, finalize: false });
  const second = await lab.collect(records);
  if (!('runId' in second)) throw new Error('A draft was reused.');
  const saved = await lab.save({ ...(await lab.judgeAll(second.runId)) });
  expect(saved.status).toBe('complete');

  const third = await lab.collect(records);
  expect(third).toMatchObject({ status: 'reused', canonicalSourceId: second.collection.sourceId, saved });
  expect(third.collection.sourceId).not.toBe(second.collection.sourceId);
  expect(await lab.collect(records, 'https://other.example')).toHaveProperty('runId');

  const { sourceId } = third.collection;
  const { items, total } = await lab.syslog.historyQuery(lab.workspace, { sourceId, limit: 8 });
  expect(total).toBe(2);
  expect(items[0]).toMatchObject({
    eventId: `${sourceId}:line:2`,
    canonicalEventId: `${second.collection.sourceId}:line:2`,
    collectedAt: third.collection.completedAt,
  });

  const day = { since: new Date(Date.now() - 3_600_000).toISOString(), until: new Date(Date.now() + 1).toISOString() };
  const summary = await lab.syslog.historySummary(lab.workspace, { ...day, limit: 4 });
  expect(summary.coverage).toEqual({ completedBatches: 2, summarizedBatches: 2, unavailableBatches: 0 });
  expect(summary.items).toMatchObject([
    { observedBatches: 2, availableBatches: 2, countRange: { min: 1, max: 1 }, continuedFromPreviousWindow: null },
    { observedBatches: 2, referencesComplete: true },
  ]);
});
