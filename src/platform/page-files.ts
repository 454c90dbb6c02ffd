import { extname } from 'node:path';
import { managedPath } from '../kernel/managed-path.js';
import { readRegularFile } from '../kernel/regular-file.js';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
};

/** Whatever the page is led to show: its code comes from these files, and it talks to nobody but the host. */
const policy = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "connect-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

const MAX_BYTES = 64 * 2 ** 20;

export interface PageAnswer {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

/** The built files of the page, as its private origin gives them. */
export class PageFiles {
  constructor(private readonly folder: string) {}

  async answer(path: string): Promise<PageAnswer> {
    const bytes = await this.#read(path);
    if (!bytes) return { status: 404, headers: {}, body: Buffer.alloc(0) };
    const headers = {
      'Content-Type': types[extname(path) || '.html'] ?? 'application/octet-stream',
      'Content-Security-Policy': policy,
      'Referrer-Policy': 'no-referrer',
      'X-Content-Type-Options': 'nosniff',
    };
    return { status: 200, headers, body: bytes };
  }

  async #read(path: string): Promise<Buffer | undefined> {
    try {
      const name = decodeURIComponent(path.slice(1)) || 'index.html';
      return (await readRegularFile(await managedPath(this.folder, name), MAX_BYTES))?.bytes;
    } catch {
      return undefined; // a name that no file of the page can have, or one that leads out of the folder
    }
  }
}
