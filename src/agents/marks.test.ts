import { expect, test } from 'vitest';
import { Marks, type Work } from './marks.js';

const everything: Work[] = ['run', 'conversation', 'cleaning', 'deletion', 'archiving', 'evolution'];
everything.push('proposal', 'versionChange', 'restoration', 'dueTask', 'schedule');
const versions: Work[] = ['proposal', 'versionChange', 'restoration'];

test.each<[under: Work | 'execution', refused: Work[]]>([
  ['run', ['run', 'conversation', 'cleaning', 'deletion', 'archiving', 'evolution', ...versions, 'dueTask']],
  ['conversation', ['run', 'conversation', 'cleaning', 'deletion', 'archiving', 'evolution', ...versions, 'dueTask']],
  ['archiving', ['run', 'deletion', 'archiving', 'schedule']],
  ['deletion', ['run', 'cleaning', 'deletion', 'archiving', 'evolution', ...versions, 'schedule']],
  ['evolution', ['run', 'evolution', 'dueTask']],
  ['execution', ['cleaning', 'archiving', 'evolution', ...versions, 'dueTask']],
])('while an agent is under %s, this is kept out: %j', async (under, refused) => {
  const marks = new Marks((id) => under === 'execution' && id === 'writer');
  let end = () => {};
  const work = new Promise<void>((resolve) => {
    end = resolve;
  });
  const done = under === 'execution' ? work : marks.during(under, 'writer', () => work);
  const keptOut = (id: string) => everything.filter((other) => !marks.admits(other, id));
  expect(keptOut('writer')).toEqual(refused);
  expect(keptOut('another')).toEqual([]);
  expect(marks.any()).toBe(under !== 'execution');
  end();
  await done;
  expect(marks.any()).toBe(false);
});

test('who is refused is told why, and leaves the mark of the other alone', async () => {
  const marks = new Marks(() => false);
  const failing = marks.during('deletion', 'writer', async () => {
    await expect(marks.during('deletion', 'writer', async () => {})).rejects.toMatchObject({
      code: 'AGENT_CONFLICT',
      detail: 'Deletion is already in progress.',
    });
    await expect(marks.during('run', 'writer', async () => {})).rejects.toMatchObject({
      code: 'AGENT_CONFLICT',
      detail: 'Agent deletion is in progress.',
    });
    expect(marks.has('deleting', 'writer')).toBe(true);
    throw new Error('The disk is full.');
  });
  await expect(failing).rejects.toThrow('The disk is full.');
  await marks.during('run', 'writer', async () => {});
});
