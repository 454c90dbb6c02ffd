import { createHash } from 'node:crypto';
import { type OutputEntrySchema, REMOVED_OUTPUT_GROUP } from '../../contracts/outputs/output-listing.js';
import type { OutputAttributionSchema } from '../../contracts/outputs/output-result.js';
import { FakeHost, refusal } from '../shared/bridge.fixture.js';

interface File {
  text: string;
  agentId: string | null;
  /** Rises with every change. */
  change: number;
}

const PAGE = 10;
const CHUNK = 4_096;
const mimes = new Map([
  ['html', 'text/html'],
  ['md', 'text/markdown'],
  ['png', 'image/png'],
]);

export const hashOf = (text: string): string => createHash('sha256').update(text).digest('hex');

/** A host with an output folder in memory. */
export class OutputHost extends FakeHost {
  readonly files = new Map<string, File>();
  #changes = 0;
  #token = 0;

  constructor() {
    super();
    Object.assign(this.answers, {
      'output.groups': () => {
        const paths = [...this.files];
        const agents = new Set(paths.flatMap(([, { agentId }]) => agentId ?? []));
        const removed = paths.some(([path]) => path.startsWith('removed/')) ? [REMOVED_OUTPUT_GROUP] : [];
        return { agentIds: [...agents, ...removed, null], nextCursor: null, complete: true };
      },
      'output.list': ({ directory = '', flat = false, agentId, cursor = '0' }) => {
        const entries = this.#entries(directory, flat, agentId);
        const next = Number(cursor) + PAGE;
        const nextCursor = next < entries.length ? String(next) : null;
        const complete = nextCursor === null;
        return { directory, entries: entries.slice(Number(cursor), next), nextCursor, complete };
      },
      'output.preview': ({ path, offset = 0 }) => {
        const file = this.files.get(path);
        if (!file) return refusal('OUTPUT_NOT_FOUND', 'output.preview', 'Output file does not exist.');
        const mime = mimes.get(path.slice(path.lastIndexOf('.') + 1)) ?? 'text/plain';
        const bytes = Buffer.from(file.text);
        const end = Math.min(offset + CHUNK, bytes.length);
        return {
          path,
          mime,
          base64: bytes.toString('base64', offset, end),
          totalBytes: bytes.length,
          sha256: hashOf(file.text),
          cursor: 'c',
          nextOffset: end < bytes.length ? end : null,
          complete: end === bytes.length,
          attribution: this.#attribution(file),
        };
      },
      'output.stat': ({ path }) => {
        const { text = '' } = this.files.get(path) ?? {};
        return { path, bytes: text.length, sha256: hashOf(text) };
      },
      'output.delete': ({ path, expectedSha256 }) => {
        if (hashOf(this.files.get(path)?.text ?? '') !== expectedSha256) {
          return refusal(
            'OUTPUT_MATCH_CONFLICT',
            'output.delete',
            'File changed. Refresh its preview before deleting.',
          );
        }
        this.files.delete(path);
        return { path, archivePath: `deleted/x/${path}`, deleted: true };
      },
      'output.clean': ({ agentId, confirm, token }) => {
        const group = this.#entries('', true, agentId).map(({ path }) => path);
        if (!confirm) return { count: group.length, token: `${++this.#token}`, cleaned: false };
        if (token !== `${this.#token}`) return refusal('INVALID_REQUEST', 'output.clean');
        for (const path of group) this.files.delete(path);
        return { count: group.length, token, cleaned: true };
      },
    } satisfies FakeHost['answers']);
  }

  write(path: string, text: string, agentId: string | null = null): void {
    this.files.set(path, { text, agentId, change: ++this.#changes });
  }

  #attribution({ agentId }: File): OutputAttributionSchema | null {
    return agentId === null ? null : { source: 'agent', agentId, executionId: 'e1' };
  }

  #entries(directory: string, flat: boolean, agentId: string | null | undefined): OutputEntrySchema[] {
    const own = [...this.files].filter(
      ([path, file]) => path.startsWith(directory) && (agentId === undefined || file.agentId === agentId),
    );
    if (flat) {
      return own
        .sort(([, left], [, right]) => right.change - left.change)
        .map(([path, file]) => ({
          path,
          kind: 'file',
          bytes: file.text.length,
          updatedAt: new Date(Date.UTC(2026, 4, 14, 8, file.change)).toISOString(),
          attribution: this.#attribution(file),
        }));
    }
    const start = directory ? `${directory}/` : '';
    const names = new Set(own.map(([path]) => path.slice(start.length).split('/')[0] ?? ''));
    return [...names].map((name) => {
      const file = this.files.get(start + name);
      return { path: start + name, kind: file ? 'file' : 'directory', bytes: file?.text.length ?? null };
    });
  }
}
