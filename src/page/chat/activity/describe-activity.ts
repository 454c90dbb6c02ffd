import { phrase, t } from '../../shared/language/translate.js';
import type { Activity, ChatState } from '../store/chat-state.js';

/** After so long a silence, the user is told that nothing is wrong with waiting. */
const QUIET_MS = 30_000;

const thinks = ['Working…', 'Contacting the model…', 'Request sent'];
const reads = ['Using read…', 'Using grep…', 'Using find…', 'Using ls…'];
const creates = ['Writing response…', 'Using write…', 'Using edit…', 'Using render_ui…', 'Using write_output…'];

/** What kind of step a label stands for. Where the host has said it, that counts. */
export function activityDescriptor(label: string, observed?: Activity): Activity {
  if (observed) return observed;
  const is = (labels: readonly string[]) => labels.includes(label);
  const category = is(thinks) ? 'think' : is(reads) ? 'read' : is(creates) ? 'create' : 'action';
  return { category, status: 'running' };
}

const display = new Map([
  ['Waiting until the agent has finished another task…', phrase('Waiting until the agent has finished another task…')],
  ['Working…', phrase('Waiting for the agent…')],
  ['Using read…', phrase('Reading selected files…')],
  ['Using render_ui…', phrase('Preparing the result…')],
  ['Using write_output…', phrase('Saving the report…')],
  ['Using write…', phrase('Writing a working file…')],
  ['Using edit…', phrase('Updating a working file…')],
  ['Using grep…', phrase('Searching file contents…')],
  ['Using find…', phrase('Finding files…')],
  ['Using ls…', phrase('Checking files…')],
  ['Using voprascli…', phrase('Checking application data…')],
]);

export function activityLabel(label: string): string {
  const [, time, reason] = /^Next attempt at ([\d:]+): (.*)$/s.exec(label) ?? [];
  return reason ? t('Next attempt at {time}: {reason}', { time, reason: t(reason) }) : t(display.get(label) ?? label);
}

/** What a running turn does now. A step that is done gives way at once; one that has failed stays until the next. */
export function currentStep({ status, progress, progressActivity }: ChatState): Activity & { label: string } {
  const observed = activityDescriptor(progress, progressActivity);
  if (status === 'stopping') return { ...observed, status: 'waiting', label: progress };
  if (observed.status !== 'succeeded') return { ...observed, label: progress };
  return { category: 'think', status: 'waiting', label: 'Waiting for the agent…' };
}

/** For how long nothing has been heard of a turn, once that may worry the user. */
export function silenceOf({ status, lastActivityAt }: ChatState, now: number): number | undefined {
  const silence = now - (lastActivityAt ?? now);
  return silence >= QUIET_MS && status !== 'stopping' ? silence : undefined;
}

/** Minutes and seconds. An hour is 60 minutes. */
export function elapsedTime(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1_000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
