import { programFile } from '../../../kernel/program-file.js';
import { LastingThread } from '../../../kernel/threads/lasting-thread.js';
import type { work } from './reviews.thread.js';

export type Reviews = LastingThread<typeof work>;

/** The thread in which the reviews of a workspace are kept. A large save takes some seconds. */
export const openReviews = (): Reviews =>
  new LastingThread<typeof work>(programFile('reviews.thread.js', import.meta.url), {
    timeoutMs: 60_000,
    memoryMb: 1_024,
  });
