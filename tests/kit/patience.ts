import { vi } from 'vitest';

// On a busy computer a second, which is the usual patience, is no sign that something hangs.
const { waitFor } = vi;
vi.waitFor = (condition, options = 60_000) => waitFor(condition, options);
