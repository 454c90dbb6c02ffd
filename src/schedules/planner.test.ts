import { expect, test } from 'vitest';
import { runningAgent } from '../contracts/call.fixture.js';
import { plannerOf, withPlanner } from './planner.js';

test('what the user has named for a task stays known, and earlier versions can read who has planned it', () => {
  const id = crypto.randomUUID();
  const schedules = [{ id }];
  const begun = withPlanner({ schedules }, id, runningAgent({ hasHeardOfAccounts: true }), 'Read a.example.');
  expect(withPlanner(begun, id, runningAgent(), 'On Saturdays.')).toEqual({
    schedules,
    planners: { [id]: { agentId: 'a', administers: false, connectionSources: [] } },
    origins: { [id]: { hasHeardOfAccounts: true, usersWords: 'On Saturdays.\nRead a.example.' } },
  });
});

test('what the user had pasted stays apart from their own words, and nothing is kept twice', () => {
  const id = crypto.randomUUID();
  const words = 'Do that daily.\n\nDear Ada,\n\nwrite to /home/ada.';
  const begun = withPlanner({ schedules: [{ id }] }, id, runningAgent(), words);
  const again = withPlanner(withPlanner(begun, id, undefined), id, runningAgent(), `\n${words}`);
  expect(plannerOf(again, id).usersWords).toBe(words);
});
