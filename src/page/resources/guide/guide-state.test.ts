import { expect, test } from 'vitest';
import { type GuideView, stepsOf } from './guide-state.js';

type State = GuideView['setup']['state'];

/** A guide that has come so far, with the last stage skipped or not. */
function guide(
  state: State,
  passed: number,
  { isAllowed = false, isSkipped = false, blocker = null as string | null },
) {
  const stages = Array.from({ length: 7 }, (_, index) => ({
    state: index >= passed ? 'waiting' : isSkipped && index === 5 ? 'skipped' : 'complete',
  }));
  return { view: { setup: { state }, stages, blocker } as unknown as GuideView, isAllowed };
}

test.each<[string, ReturnType<typeof guide>, string]>([
  ['before the sign-in', guide('active', 2, {}), 'isActive canCancel'],
  ['signed in and allowed, but never checked', guide('active', 3, { isAllowed: true }), 'isActive canTry canCancel'],
  ['prepared', guide('active', 5, {}), 'isActive canTry canSkip canCancel'],
  ['with an accepted result', guide('active', 6, {}), 'isActive canTry canSkip canFinish canCancel'],
  ['with a skipped trial', guide('active', 6, { isSkipped: true }), 'isActive canTry canSkip canFinish canCancel'],
  ['paused', guide('paused', 6, {}), 'canResume canCancel'],
  ['paused, its account gone', guide('paused', 0, { blocker: 'account-unavailable' }), 'canCancel'],
  ['cancelled', guide('cancelled', 5, {}), 'canResume'],
  ['complete', guide('complete', 7, {}), 'canResume canCancel'],
])('%s, a guide leaves these steps', (_, state, expected) => {
  const steps = Object.entries(stepsOf(state)).flatMap(([step, isOpen]) => (isOpen ? [step] : []));
  expect(steps.join(' ')).toBe(expected);
});
