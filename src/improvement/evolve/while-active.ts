/** Waits for the work until the signal fires. Then it is told to stop, and nobody waits for it any more. */
export async function whileActive<Result>(
  signal: AbortSignal,
  run: () => Promise<Result>,
  cancel: () => Promise<unknown>,
): Promise<Result> {
  signal.throwIfAborted();
  let stop = () => {};
  const stopped = new Promise<never>((_, reject) => {
    stop = () => {
      cancel().catch(() => {}); // the reason to stop is the one to tell
      reject(signal.reason);
    };
  });
  signal.addEventListener('abort', stop, { once: true });
  try {
    return await Promise.race([run(), stopped]);
  } finally {
    signal.removeEventListener('abort', stop);
  }
}
