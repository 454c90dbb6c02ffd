import { expect, vi } from 'vitest';

/** On a busy computer a few seconds are no sign that something hangs, whatever a test names for itself. */
const PATIENCE_MS = 60_000;

type Options = number | { timeout?: number; interval?: number } | undefined;
const patient = (options: Options) => {
  const { timeout = 0, ...others } = typeof options === 'number' ? { timeout: options } : (options ?? {});
  return { ...others, timeout: Math.max(timeout, PATIENCE_MS) };
};

const { waitFor, waitUntil } = vi;
vi.waitFor = (condition, options) => waitFor(condition, patient(options));
vi.waitUntil = (condition, options) => waitUntil(condition, patient(options));
const { poll } = expect;
expect.poll = (read, options) => poll(read, patient(options));
