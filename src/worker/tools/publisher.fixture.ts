import { type Envelope, failure } from '../../contracts/failure.js';
import type { OutputPublisher } from './write-output-polish.js';

/** A host for tests that takes every result but files called "refused", and warns of those whose text says "draft". */
export class TestPublisher implements OutputPublisher {
  executionId: string | undefined = 'first';
  readonly written: Record<string, unknown>[] = [];
  readonly shown: Record<string, unknown>[] = [];

  readonly writeOutput = async (_callId: string, input: Record<string, unknown>): Promise<Envelope> => {
    this.written.push(input);
    const path = `agents/garden/${input.path}`;
    if (input.path === 'refused.md') return failure('OUTPUT_PATH_INVALID', 'output.write', ['path']);
    return { ok: true, data: { path, attribution: { executionId: 'first' }, ...judged(input) } };
  };

  readonly showPreview = async (previewId: string, preview: Record<string, unknown>): Promise<Envelope> => {
    this.shown.push(preview);
    return { ok: true, data: { saved: false, previewId, ...judged(preview) } };
  };
}

function judged(input: Record<string, unknown>) {
  const isDraft = JSON.stringify(input).includes('draft');
  const warnings = ['Too long.'];
  return { diagnostics: isDraft ? { status: 'needs_polish', warnings } : { status: 'good', warnings: [] } };
}
