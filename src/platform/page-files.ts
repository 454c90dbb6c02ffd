import { readFileSync } from 'node:fs';
import { extname, join } from 'node:path';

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

/** No segment begins with a dot, so none leads out of the folder. */
const fileName = /^\w[\w.-]*(?:\/\w[\w.-]*)*$/;

export interface PageAnswer {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

/** The built files of the page, as its private origin gives them. */
export class PageFiles {
  constructor(private readonly folder: string) {}

  /** At once: while the application starts, each wait would last as long as what is being loaded. */
  answer(path: string): PageAnswer {
    const bytes = this.#read(path.slice(1) || 'index.html');
    if (!bytes) return { status: 404, headers: {}, body: Buffer.alloc(0) };
    const headers = {
      'Content-Type': types[extname(path) || '.html'] ?? 'application/octet-stream',
      'Content-Security-Policy': policy,
      'Referrer-Policy': 'no-referrer',
      'X-Content-Type-Options': 'nosniff',
    };
    return { status: 200, headers, body: bytes };
  }

  #read(name: string): Buffer | undefined {
    if (!fileName.test(name)) return undefined;
    try {
      return readFileSync(join(this.folder, name));
    } catch {
      return undefined; // none, or a folder
    }
  }
}
