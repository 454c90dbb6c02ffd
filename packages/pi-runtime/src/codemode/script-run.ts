import { Worker } from 'node:worker_threads';
import type { ScriptAnswer, ScriptEnd, ScriptMessage, ScriptQuestion, ScriptTask } from './script-messages.js';

const MAX_COMPUTING_MS = 5000;
const CHECK_MS = 100;

/** Lies beside the entries of the package, and this module perhaps in the folder of what they share. */
const program = new URL('script.thread.js', import.meta.url.replace(/\/parts\/[^/]+$/, '/'));

/** What a script is told when it asks. What this throws, the script can catch. */
export type AnswerScript = (question: ScriptQuestion, signal: AbortSignal) => Promise<string>;

/** Runs a script in a thread of its own, which can be ended at any time, whatever it does. */
export async function runScript(task: ScriptTask, answer: AnswerScript, signal: AbortSignal): Promise<ScriptEnd> {
  signal.throwIfAborted();
  const thread = new Worker(program, { workerData: task, env: {} });
  const over = new AbortController();
  const stop = AbortSignal.any([signal, over.signal]);
  const asked = new Set<Promise<unknown>>();
  const reply = async (question: ScriptQuestion) => {
    const result: Omit<ScriptAnswer, 'id'> = await answer(question, stop).then(
      (text) => ({ text, isError: false }),
      (error: unknown) => ({ text: error instanceof Error ? error.message : String(error), isError: true }),
    );
    thread.postMessage({ id: question.id, ...result } satisfies ScriptAnswer);
  };
  let watch: NodeJS.Timeout | undefined;
  try {
    return await new Promise<ScriptEnd>((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason), { signal: over.signal });
      thread.once('error', reject);
      thread.once('exit', () => reject(new Error('The script ended without a result.')));
      thread.on('message', (message: ScriptMessage) => {
        if (message === 'begun') {
          const computed = computingTime(thread);
          watch = setInterval(() => computed() > MAX_COMPUTING_MS && reject(new Error(TOO_LONG)), CHECK_MS);
        } else if ('end' in message) {
          resolve(message.end);
        } else {
          const replying = reply(message.question).finally(() => asked.delete(replying));
          asked.add(replying);
        }
      });
    });
  } finally {
    clearInterval(watch);
    over.abort(new Error('The script has ended.'));
    void thread.terminate();
    await Promise.all(asked); // their ends belong before that of the script
  }
}

/**
 * Gives a clock, in milliseconds, that stands still while the thread waits for answers, and while a busy computer makes it
 * wait. Nothing tells the processor's time of one thread, but it is never more than that of the process.
 */
function computingTime({ performance }: Worker): () => number {
  const active = () => performance.eventLoopUtilization().active;
  const used = () => {
    const { user, system } = process.cpuUsage();
    return (user + system) / 1000;
  };
  const [firstActive, firstUsed] = [active(), used()];
  return () => Math.min(active() - firstActive, used() - firstUsed);
}

const TOO_LONG = `The script was stopped after ${MAX_COMPUTING_MS / 1000} seconds of computing.`;
