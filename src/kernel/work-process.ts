import { fileURLToPath } from 'node:url';
import { killGroup, startGroup } from './process-group.js';
import { resultOf, ThreadError } from './thread.js';
import { ONE_CALL, type ThreadAnswer, type ThreadCall, type ThreadWork } from './thread-work.js';

/**
 * The same as `threadOf`, in a process of its own. It costs a start of Node, and can be ended at any moment: a thread that
 * is ended while a database works for it takes the whole application with it. It has ended when this returns.
 */
export const processOf =
  <Work extends ThreadWork>(program: URL, { timeoutMs }: { readonly timeoutMs: number }) =>
  async <Name extends keyof Work & string>(
    name: Name,
    args: Parameters<Work[Name]>,
    { signal }: { readonly signal?: AbortSignal } = {},
  ): Promise<Awaited<ReturnType<Work[Name]>>> => {
    if (signal?.aborted) throw new ThreadError('aborted', 'Stopped before its start.');
    const child = startGroup(process.execPath, [fileURLToPath(program), ONE_CALL], {
      env: process.env,
      messages: true,
    });
    let words = '';
    child.stdout.resume();
    child.stderr.on('data', (chunk: Buffer) => {
      if (words.length < 2_000) words += chunk;
    });
    const closed = new Promise<void>((resolve) => {
      child.once('close', () => resolve());
      child.once('error', () => child.pid === undefined && resolve());
    });
    const settled = new AbortController();
    let limit: NodeJS.Timeout | undefined;
    try {
      const answer = await new Promise<ThreadAnswer>((resolve, reject) => {
        const endWith = (...reason: ConstructorParameters<typeof ThreadError>) => reject(new ThreadError(...reason));
        limit = setTimeout(endWith, timeoutMs, 'time-limit', `Not done within ${timeoutMs / 1_000} seconds.`);
        signal?.addEventListener('abort', () => endWith('aborted', 'Stopped by its caller.'), {
          signal: settled.signal,
        });
        child.once('message', resolve);
        child.once('error', reject);
        void closed.then(() => endWith('ended', `The process ended without an answer. ${words}`));
        child.send({ name, args } satisfies ThreadCall, () => {}); // its end tells
      });
      return resultOf(answer) as Awaited<ReturnType<Work[Name]>>;
    } finally {
      settled.abort();
      clearTimeout(limit);
      killGroup(child);
      await closed;
    }
  };
