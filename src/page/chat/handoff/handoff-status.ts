import type { HandoffRecord, HandoffResult } from '../store/handoff-record.js';

/** How a delegated task is faring, all in all. */
export function handoffStatus({ status, result }: HandoffRecord): HandoffResult['status'] {
  if (status === 'failed') return 'failed';
  return result?.status ?? 'running';
}

/** What has happened, in a line. */
export function statusLine({ status, result, destination }: HandoffRecord, incoming = false): string {
  const { name } = destination;
  const accepted = `${name} accepted your request`;
  if (status === 'failed') return 'Handoff needs attention';
  if (result?.status === 'failed') return 'Task failed · response may be incomplete';
  if (result?.status === 'cancelled') return 'Stopped · response may be incomplete';
  if (result?.status === 'stopping') return 'Stopping…';
  if (status === 'preparing') return `Connecting you to ${name}…`;
  if (status === 'starting') return `Waiting for ${name} to start…`;
  if (incoming) return accepted;
  if (result?.status === 'succeeded') return 'Response ready';
  return result?.progress || accepted;
}

/** `statusLine` for the specialist's side, in a word or two. */
export function shortStatus(handoff: HandoffRecord): string {
  const { status, result } = handoff;
  if (handoffStatus(handoff) === 'failed') return 'Needs attention';
  if (result?.status === 'cancelled') return 'Stopped';
  if (result?.status === 'stopping') return 'Stopping…';
  if (status !== 'accepted') return 'Connecting…';
  return result?.status === 'running' ? 'Working…' : 'Received';
}
