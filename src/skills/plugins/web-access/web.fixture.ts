import { once } from 'node:events';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { onTestFinished } from 'vitest';

export type WebPage = readonly [status: number, headers: Readonly<Record<string, string>>, body: string];

/** Starts a proxy behind which every name of the web is one server with these pages, and gives its address. */
export async function serveTheWeb(pages: Readonly<Record<string, WebPage>>): Promise<string> {
  const server = createServer((request, response) => {
    const [status, headers, body] = pages[request.url ?? ''] ?? [500, {}, ''];
    response.writeHead(status, headers).end(body);
  });
  const port = () => (server.address() as AddressInfo).port;
  server.on('connect', (_request, socket) => {
    const inner = connect(port(), '127.0.0.1', () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      socket.pipe(inner).pipe(socket);
    });
    for (const end of [inner, socket]) end.on('error', () => {});
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${port()}`;
}
