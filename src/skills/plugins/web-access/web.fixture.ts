import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';

export type WebPage = readonly [status: number, headers: Readonly<Record<string, string>>, body: string];

/** Starts a proxy behind which every name of the web is one server with these pages, and gives its address. */
export async function serveTheWeb(pages: Readonly<Record<string, WebPage>>): Promise<string> {
  const server = createServer((request, response) => {
    const { pathname, search } = new URL(request.url ?? '');
    const [status, headers, body] = pages[pathname + search] ?? [500, {}, ''];
    response.writeHead(status, headers).end(body);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
