/** Gives up on work that takes too long. The work itself goes on, and nobody waits for it any longer. */
export async function inTime<Result>(ms: number, work: Promise<Result>, lost: string): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(lost)), ms);
  });
  return Promise.race([work, late]).finally(() => clearTimeout(timer));
}

/** Passes when the time is over and somebody can see the page. It rejects when nobody waits for it any longer. */
export async function pause(ms: number, signal: AbortSignal): Promise<void> {
  const ended = new Promise((resolve) => signal.addEventListener('abort', resolve, { once: true }));
  await Promise.race([ended, new Promise((resolve) => setTimeout(resolve, ms))]);
  while (!signal.aborted && globalThis.document?.hidden) {
    const turned = new Promise((resolve) => document.addEventListener('visibilitychange', resolve, { once: true }));
    await Promise.race([ended, turned]);
  }
  signal.throwIfAborted();
}
