import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { beginEvidence, evidencePath, readEvidence, writeEvidence } from './evidence-folder.js';
import { openLab } from './syslog-lab.fixture.js';

const refusal = (detail: string) =>
  expect.objectContaining({ code: 'INVALID_REQUEST', detail: expect.stringContaining(detail) });
const keep = (eventId: string) => ({ eventId, retentionDecision: 'keep', value: 'valuable', reason: 'Seen' });
const discard = (eventId: string) => ({ eventId, retentionDecision: 'discard', reason: 'Seen' });

test('the same save is answered from its receipt, even after a new start', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const draft = { runId, finalize: false, evidence: [keep('e7')] };
  const saved = await lab.save(draft, 'first');
  await lab.restart();
  expect(await lab.save({ ...draft, groups: [] }, 'first')).toEqual(saved);
  const other = { ...draft, evidence: [{ ...keep('e7'), reason: 'Seen twice' }] };
  await expect(lab.save(other, 'first')).rejects.toEqual(refusal('Save key already used with different content.'));
  await expect(lab.save(draft, 'second')).rejects.toEqual(refusal('Analysis expired'));
});

test('saves of a run add up, and a later word replaces an earlier one in its place', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const draft = { runId, finalize: false };
  const saves = [
    lab.save({ ...draft, evidence: [keep('e5')] }),
    lab.save({ ...draft, evidence: [discard('e5'), keep('e6')] }),
  ];
  const [, second] = await Promise.all(saves);
  const { retentionDecisions, evidence } = JSON.parse(readFileSync(join(lab.workspace, second?.path ?? ''), 'utf8'));
  expect(retentionDecisions).toMatchObject([{ retentionDecision: 'discard' }, { retentionDecision: 'keep' }]);
  expect(evidence).toHaveLength(1);
  const groups = await lab.syslog.pages.inspect(lab.workspace, { runId, view: 'coverage' });
  expect(groups.items.filter(({ state }) => state === 'addressed').map(({ id }) => id)).toEqual(['e5', 'e6']);
});

/** How many files there are of each save that has any. */
const evidenceIn = (workspace: string) => {
  const names = readdirSync(join(workspace, '.ruravo-syslog/evidence')).map((name) => name.slice(0, 32));
  return Object.fromEntries(names.map((name) => [name, names.filter((other) => other === name).length]));
};
const nameOf = ({ path }: { path: string }) => path.slice(-37, -5);

test('a port that flaps is judged once, and drafts leave nothing behind', async () => {
  const change = (n: number) => {
    const time = new Date(Date.UTC(2026, 0, 2) + n * 1_000).toISOString();
    return `syslogd: [sw-1] [${time}] Link Status: Port8 link is ${n % 2 ? 'up, duplex=Full, speed=1000' : 'down.'}`;
  };
  const lab = openLab(Array.from({ length: 1_000 }, (_, n) => `<189>Jan  2 03:04:05 root-1 ${change(n)}`).join('\n'));
  const { runId } = await lab.analyze();
  const { groups } = await lab.judgeAll(runId);
  expect(groups).toHaveLength(1);
  for (let time = 0; time < 5; time++) await lab.save({ runId, groups, finalize: false });
  const saved = await lab.save({ runId });
  expect(saved).toMatchObject({ status: 'complete', retainedEvents: 1_000 });
  const files = evidenceIn(lab.workspace);
  expect(Object.keys(files)).toEqual([nameOf(saved)]);
  expect(statSync(join(lab.workspace, '.ruravo-syslog/reviews.sqlite')).size).toBeLessThan(5_000_000);
});

test('a save that was interrupted is cleared up by the next one, which loses nothing', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const first = await lab.save({ runId, finalize: false, evidence: [keep('e5')] }, 'first');
  await beginEvidence(lab.workspace, 'user:lost');
  const bytes = Buffer.from('{}');
  await writeEvidence(lab.workspace, [{ path: evidencePath('user:lost'), bytes }], undefined);
  expect(Object.keys(evidenceIn(lab.workspace))).toHaveLength(3);

  await expect(lab.save({ runId, finalize: false })).rejects.toEqual(refusal('Provide evidence judgments'));
  expect(evidenceIn(lab.workspace)).toEqual({ [nameOf(first)]: 1 });
  const aborted = lab.save({ runId, finalize: false, evidence: [keep('e6')] }, 'second', AbortSignal.abort());
  await expect(aborted).rejects.toEqual(refusal('Save cancelled.'));
  const second = await lab.save({ runId, finalize: false, evidence: [keep('e6')] }, 'second');
  expect([second.retainedEvents, evidenceIn(lab.workspace)]).toEqual([2, { [nameOf(second)]: 1 }]);
  expect(await lab.save({ runId, finalize: false, evidence: [keep('e5')] }, 'first')).toEqual(first);
});

const ignore = (candidateId: string) => ({
  ...{ candidateId, patternDecision: 'ignore', reason: 'Seen', comparedPatternIds: [] },
});
const propose = { ...ignore('c1'), patternDecision: 'propose' };

const refused: [what: string, input: object, detail: string][] = [
  ['nothing', {}, 'Provide evidence judgments or pattern decisions.'],
  ['one event twice', { evidence: [keep('e5'), keep('e5')] }, 'Duplicate judgment IDs.'],
  ['an event of no line', { evidence: [keep('e99')] }, 'Unknown event ID.'],
  ['a kept event without value', { evidence: [{ ...keep('e5'), value: undefined }] }, 'requires a value category'],
  ['a severe event as discarded', { evidence: [discard('e7')] }, '1 mandatory retention violations.'],
  ['an unfinished review', { finalize: true }, 'First references: c1:missing, e7:missing, c2:missing, e5:missing'],
  [
    'a group of another run',
    { groups: [{ groupId: 'g0', retentionDecision: 'discard', reason: 'Seen' }] },
    'Unknown/stale group',
  ],
  ['a candidate that is none', { decisions: [ignore('c9')] }, 'Unknown candidate ID.'],
  ['a rule that is none', { decisions: [{ ...ignore('c1'), comparedPatternIds: ['x'] }] }, 'Unknown compared pattern'],
  ['a proposal without a plan', { decisions: [propose] }, 'Pattern proposal needs event type'],
  [
    'an extension of nothing',
    { decisions: [{ ...propose, patternDecision: 'extend', proposedEventType: 'a', proposal: 'b' }] },
    'Extension must reference an existing pattern.',
  ],
];

test('what breaks a rule is refused, and nothing is written', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  for (const [what, input, detail] of refused) {
    await expect(lab.save({ runId, finalize: false, ...input }), what).rejects.toEqual(refusal(detail));
  }
  expect(readdirSync(join(lab.workspace, '.ruravo-syslog'))).toEqual(['reviews.sqlite']);
});

test('a group and one of its members are the same judgment twice', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const { groups } = await lab.judgeAll(runId);
  const { items } = await lab.syslog.pages.inspect(lab.workspace, { runId, view: 'groups' });
  const evidence = [keep(items[0]?.eventIds[0] ?? '')];
  await expect(lab.save({ runId, groups, evidence })).rejects.toEqual(refusal('Duplicate judgment IDs.'));
});

test('what nobody can decide keeps the review open, and its original', async () => {
  const lab = openLab();
  const { runId } = await lab.analyze();
  const { groups, ...judged } = await lab.judgeAll(runId);
  const pending = groups.map((group) => ({ ...group, retentionDecision: 'pending' }));
  const saved = await lab.save({ ...judged, groups: pending });
  expect(saved).toMatchObject({ status: 'needs-review', retainedEvents: 7, structuredEventCount: 0 });
});

test('a long review is split, and read back page by page as it was', async () => {
  const text = (line: number) => `<131>Jan  2 03:04:05 root-1 store: 😀 "${'x'.repeat(300)}" ${line}`;
  const lab = openLab(Array.from({ length: 900 }, (_, line) => text(line)).join('\n'));
  const { runId } = await lab.analyze();
  const { items } = await lab.syslog.pages.inspect(lab.workspace, { runId, view: 'groups' });
  expect(items).toHaveLength(8);
  for (let first = 0; first < 900; first += 24) {
    const evidence = Array.from({ length: Math.min(24, 900 - first) }, (_, index) => keep(`e${first + index + 1}`));
    await lab.save({ runId, finalize: false, evidence });
  }
  const saved = await lab.save({ runId, decisions: [ignore('c1')] });
  const manifest = JSON.parse(await readWhole(lab.workspace, saved.path));
  expect(manifest).toMatchObject({ schemaVersion: 6, partsRequired: true, disposition: { retainedEvents: 900 } });
  const parts: { section: string; path: string; count: number }[] = manifest.evidenceParts;
  const raws: string[] = [];
  for (const { path, count, section } of parts) {
    expect(statSync(join(lab.workspace, path)).size).toBeLessThanOrEqual(262_144);
    const list = JSON.parse(await readWhole(lab.workspace, path));
    expect(list).toHaveLength(count);
    if (section === 'evidence') raws.push(...list.map(({ raw }: { raw: string }) => raw));
  }
  expect(raws).toEqual(Array.from({ length: 900 }, (_, line) => text(line)));
});

async function readWhole(workspace: string, path: string): Promise<string> {
  let text = '';
  let page = await readEvidence(workspace, { path });
  for (text = page.text; page.nextOffset !== null; text += page.text) {
    page = await readEvidence(workspace, { path, offset: page.nextOffset, expectedHash: page.sha256 });
  }
  return text;
}

test.each([
  `.ruravo-syslog/evidence/${'A'.repeat(32)}.json`,
  `.ruravo-syslog/evidence/${'a'.repeat(31)}.json`,
  `.ruravo-syslog/evidence/${'a'.repeat(32)}-other-0.json`,
  `.ruravo-syslog/evidence/../${'a'.repeat(32)}.json`,
  'notes.json',
])('%s is no evidence', async (path) => {
  await expect(readEvidence('/', { path })).rejects.toThrow('Invalid syslog evidence path');
});
