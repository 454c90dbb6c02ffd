import { expect, test } from 'vitest';
import { runningAgent } from '../contracts/call.fixture.js';
import { withPlanner } from './planner.js';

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
