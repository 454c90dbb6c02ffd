import { programFile } from '../../../kernel/program-file.js';
import { threadOf } from '../../../kernel/threads/thread.js';
import type { work as imapWork } from './imap.thread.js';
import type { work as smtpWork } from './smtp.thread.js';

export const LIMIT_MS = 30_000;
const limits = { timeoutMs: LIMIT_MS, memoryMb: 1_000 };

/** Ending the thread ends its connection at once, whatever the server is just saying. */
export const askImap = threadOf<typeof imapWork>(programFile('imap.thread.js', import.meta.url), limits);
export const askSmtp = threadOf<typeof smtpWork>(programFile('smtp.thread.js', import.meta.url), limits);
