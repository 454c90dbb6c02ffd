import { createServer } from 'node:http';

const DONE = 'You can close this page and go back to the application.';
const REFUSED = 'The sign-in was refused. You can close this page.';
const STRANGE = 'This is not the sign-in that was started here.';

export interface Callback {
  /** Absent when the user or the provider refused. */
  code?: string;
}

/**
 * Waits for the browser to come back from a sign-in. Requests that don't belong to it are turned away and change
 * nothing. When the port is taken it never resolves: the user can still bring the address.
 */
export function listenForCallback(address: string, state: string, signal: AbortSignal): Promise<Callback> {
  const { port, pathname, origin } = new URL(address);
  return new Promise((resolve, reject) => {
    const server = createServer((request, response) => {
      const { method, url = '' } = request;
      const isCallback = method === 'GET' && url.split('?')[0] === pathname;
      const answer = isCallback ? readCallback(`${origin}${url}`, state) : undefined;
      const text = answer?.code ? DONE : answer ? REFUSED : STRANGE;
      response.writeHead(answer ? 200 : 400, { 'content-type': 'text/html; charset=utf-8', connection: 'close' });
      response.end(`<!doctype html><meta charset="utf-8"><title>${text}</title><p>${text}</p>`);
      if (answer) resolve(answer);
    });
    const stop = () => {
      server.close();
      reject(signal.reason);
    };
    server.on('error', () => signal.removeEventListener('abort', stop));
    signal.addEventListener('abort', stop, { once: true });
    server.listen(Number(port), '127.0.0.1');
  });
}

/** What a callback's address says, or undefined when it is not the end of the sign-in with this state. */
export function readCallback(address: string, state: string): Callback | undefined {
  if (!URL.canParse(address.trim())) return undefined;
  const { searchParams } = new URL(address.trim());
  if (searchParams.get('state') !== state) return undefined;
  const code = searchParams.get('code');
  return code ? { code } : {};
}
