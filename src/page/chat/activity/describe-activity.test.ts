import { expect, test } from 'vitest';
import { type Activity, type ChatState, initialState } from '../store/chat-state.js';
import { activityDescriptor, activityLabel, currentStep, elapsedTime, silenceOf } from './describe-activity.js';

test.each([
  ['Using grep…', undefined, 'read: Searching file contents…'],
  ['Using voprascli…', undefined, 'action: Checking application data…'],
  ['Writing response…', undefined, 'create: Writing response…'],
  ['Something else…', undefined, 'action: Something else…'],
  ['Working…', { category: 'action', status: 'running' }, 'action: Waiting for the agent…'],
] as const)('%s is understood, unless the host has said what it is', (label, observed, expected) => {
  expect(`${activityDescriptor(label, observed).category}: ${activityLabel(label)}`).toBe(expected);
});

test.each([
  ['running', 'succeeded', 'waiting: Waiting for the agent…'],
  ['running', 'failed', 'failed: File read'],
  ['stopping', 'succeeded', 'waiting: File read'],
] as const)('while %s, a step that has %s shows as %s', (status, outcome, expected) => {
  const progressActivity: Activity = { category: 'read', status: outcome };
  const step = currentStep({ ...initialState, status, progress: 'File read', progressActivity });
  expect(`${step.status}: ${step.label}`).toBe(expected);
});

test('a silence is worth a word after half a minute, and never while the agent stops', () => {
  const state: ChatState = { ...initialState, status: 'running', lastActivityAt: 1_000 };
  expect([30_999, 31_000].map((now) => silenceOf(state, now))).toEqual([undefined, 30_000]);
  expect(silenceOf({ ...state, status: 'stopping' }, 99_000)).toBeUndefined();
});

test('time is told in minutes and seconds, however long it is', () => {
  expect([-5, 61_999, 75 * 60_000].map(elapsedTime)).toEqual(['0:00', '1:01', '75:00']);
});
