import type { Server } from 'node:net';

/** Only the user can connect, from the first moment on. */
export function listen(server: Server, path: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject).once('listening', () => {
      server.off('error', reject);
      resolve();
    });
    const mask = process.umask(0o177); // the call makes the socket's file; its mode could only be changed later
    try {
      server.listen(path);
    } finally {
      process.umask(mask);
    }
  });
}
