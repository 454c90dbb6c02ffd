import { refused } from '../refusal.js';

export const expired = () => refused('Analysis expired or outside this workspace. Run authorized analysis again.');

/** Tells of all that a log can have wrong with it. */
export const analysisFailed = () =>
  refused('Analysis failed/cancelled; check UTF-8 input, sample format and 2 MiB limit.');
