import type { Bridge } from '../../shared/bridge.js';
import { pagesOf } from '../../shared/read-pages.js';
import { inTime } from './in-time.js';

const PAGE_MS = 30_000;
const READ_MS = 120_000;

export interface Progress {
  /** In bytes of UTF-8. */
  loaded: number;
  total: number;
}

const utf8 = new TextEncoder();

/** Reads one section of what is retained of an execution, all of it in the same state. It can be left between two pages. */
export async function readExecutionEvidence(
  api: Bridge,
  executionId: string,
  section: 'record' | 'snapshot' | 'pricing',
  signal?: AbortSignal,
  onProgress?: (progress: Progress) => void,
): Promise<unknown> {
  const deadline = Date.now() + READ_MS;
  const pages = pagesOf(
    api,
    'execution.inspect',
    { executionId, section },
    {
      guard: ({ sha256 }) => ({ expectedHash: sha256 }),
      incomplete: 'Execution evidence pagination did not advance. Retry the inspection.',
    },
  );
  let text = '';
  let loaded = 0;
  for (;;) {
    if (signal?.aborted) throw new Error('Inspection closed.');
    const left = deadline - Date.now();
    if (left <= 0) throw new Error('Execution evidence loading timed out. Retry the inspection.');
    const lost = 'Execution evidence read timed out. Retry the inspection.';
    const { value: page } = await inTime(Math.min(PAGE_MS, left), pages.next(), lost);
    if (!page) return JSON.parse(text);
    text += page.content;
    loaded += utf8.encode(page.content).length;
    onProgress?.({ loaded, total: page.totalBytes });
  }
}
