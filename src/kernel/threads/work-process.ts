import { fileURLToPath } from 'node:url';
import { closeOf, killGroup, startGroup } from '../process-group.js';
import { deadlineOf, refuseStopped, resultOf, ThreadError } from './thread.js';
import { ONE_CALL, type ThreadAnswer, type ThreadCall, type ThreadWork } from './thread-work.js';

/**
 * The same as `threadOf`, in a process of its own. It costs a start of Node, and can be ended at any moment, where a thread
 * goes on until the database engine has finished with it. It has ended when this returns.
 */
export const processOf =
  <Work extends ThreadWork>(program: URL, { timeoutMs }: { readonly timeoutMs: number }) =>
  async <Name extends keyof Work & string>(
    name: Name,
    args: Parameters<Work[Name]>,
    { signal }: { readonly signal?: AbortSignal } = {},
  ): Promise<Awaited<ReturnType<Work[Name]>>> => {
    refuseStopped(signal);
    const child = startGroup(process.execPath, [fileURLToPath(program), ONE_CALL], {
      env: process.env,
      messages: true,
    });
    let words = '';
    child.stdout.resume();
    child.stderr.on('data', (chunk: Buffer) => {
      if (words.length < 2_000) words += chunk;
    });
    const closed = closeOf(child);
    const deadline = deadlineOf(timeoutMs, signal);
    try {
      const answer = await new Promise<ThreadAnswer>((resolve, reject) => {
        deadline.signal.addEventListener('abort', () => reject(deadline.signal.reason));
        child.once('message', resolve);
        child.once('error', reject);
        void closed.then(() => reject(new ThreadError('ended', `The process ended without an answer. ${words}`)));
        child.send({ name, args } satisfies ThreadCall, () => {}); // its end tells
      });
      return resultOf(answer) as Awaited<ReturnType<Work[Name]>>;
    } finally {
      deadline.release();
      killGroup(child);
      await closed;
    }
  };
