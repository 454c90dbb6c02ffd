import { createHash } from 'node:crypto';
import { setImmediate as pause } from 'node:timers/promises';
import { parseSessionEntries, type SessionEntry, type SessionHeader } from '@ulmira/pi-runtime/session';
import { readRegularFile } from '../../kernel/regular-file.js';
import { explainRefusedSession } from './session-files.js';

export interface ConversationFile {
  readonly entries: readonly SessionEntry[];
  /** Another one for every other content. What requests have cost is no content. */
  readonly digest: string;
  /** Some lines are no JSON any more. */
  readonly damaged: boolean;
}

const MAX_BYTES = 32 * 2 ** 20;
const BYTES_AT_ONCE = 2 ** 20;
const LINE_FEED = 10;

/** Reads a whole conversation and lets others work in between. */
export async function readConversation(path: string): Promise<ConversationFile | undefined> {
  const file = await readRegularFile(path, MAX_BYTES).catch(explainRefusedSession);
  if (!file) return undefined;
  const { bytes } = file;
  const digest = createHash('sha256');
  const entries: (SessionHeader | SessionEntry)[] = [];
  let damaged = false;
  let hashed = 0;
  let nextPause = BYTES_AT_ONCE;
  for (let start = 0, end = 0; start < bytes.length; start = end + 1) {
    end = bytes.indexOf(LINE_FEED, start);
    if (end < 0) end = bytes.length;
    const line = bytes.subarray(start, end);
    const [entry] = parseSessionEntries(line);
    if (entry) entries.push(entry);
    else damaged ||= !isJson(line.toString('utf8'));
    if (entry?.type === 'usage') {
      digest.update(bytes.subarray(hashed, start));
      hashed = end + 1;
    }
    if (end > nextPause) {
      nextPause = end + BYTES_AT_ONCE;
      await pause();
    }
  }
  digest.update(bytes.subarray(hashed));
  return { entries: entries.filter((entry) => entry.type !== 'session'), digest: digest.digest('hex'), damaged };
}

function isJson(line: string): boolean {
  if (line.trim() === '') return true;
  try {
    JSON.parse(line);
    return true;
  } catch {
    return false;
  }
}

/** Whether anything was said in a conversation. Damaged lines count. */
export async function holdsMessages(path: string): Promise<boolean> {
  const file = await readRegularFile(path, MAX_BYTES).catch(explainRefusedSession);
  return file !== undefined && /"type"\s*:\s*"message"/.test(file.bytes.toString('latin1'));
}
