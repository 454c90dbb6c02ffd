import { lstat, rm, utimes } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { failedWith, isMissing } from '../kernel/errors.js';
import { lockFolder, type Unlock } from '../kernel/folder-lock.js';
import { listen } from '../kernel/listen.js';

/** Another living process has the data directory. */
export class OwnerRunning extends Error {
  override readonly name = 'OwnerRunning';
  constructor() {
    super('Operation owner already running');
  }
}

/** For how long a process that does not answer may take to end. */
const PATIENCE_MS = 2_000;
/** Systems clean their temporary folders, some after three days. */
const REFRESH_MS = 3_600_000;
/** The shortest that any system allows for the name of a socket. */
const MAX_PATH_BYTES = 103;

export interface EndpointTerms {
  readonly refreshMs?: number;
  readonly system?: NodeJS.Platform;
}

/** Keeps a data directory for this application alone, and listens for it at all its addresses. */
export class Endpoint {
  readonly #servers = new Map<string, Server>();
  #refreshing: NodeJS.Timeout | undefined;

  private constructor(
    private readonly accept: (socket: Socket) => void,
    private readonly unlock: Unlock,
    /** On Windows, addresses are pipes: they have no entry on the disk, and end with their process. */
    private readonly isWindows: boolean,
  ) {}

  /** `folder` belongs to no other account. Fails with `OwnerRunning` while another process has it. */
  static async open(
    folder: string,
    paths: readonly string[],
    accept: (socket: Socket) => void,
    { refreshMs = REFRESH_MS, system = process.platform }: EndpointTerms = {},
  ): Promise<Endpoint> {
    const endpoint = new Endpoint(accept, await lockAlone(folder, paths, system), system === 'win32');
    try {
      await endpoint.#listenAt(paths);
    } catch (error) {
      await endpoint.close();
      throw error;
    }
    const refresh = () => endpoint.#refresh().catch((error) => console.error('An address is lost:', error));
    endpoint.#refreshing = setInterval(refresh, refreshMs).unref();
    return endpoint;
  }

  /** From here on, nobody new gets in. */
  hide(): void {
    clearInterval(this.#refreshing);
    for (const server of this.#servers.values()) server.close();
    this.#servers.clear();
  }

  /** From here on, another process may have the data directory. */
  async close(): Promise<void> {
    this.hide();
    await this.unlock();
  }

  /** One address is enough: another account may hold the first, and not every disk takes sockets. */
  async #listenAt(paths: readonly string[]): Promise<void> {
    const results = await Promise.allSettled(paths.map((path) => this.#listen(path)));
    if (this.#servers.size > 0) return;
    throw new AggregateError(
      results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : [])),
      `Nobody can listen at ${paths.join(' or ')}.`,
    );
  }

  async #listen(path: string): Promise<void> {
    if (!this.isWindows) {
      if (Buffer.byteLength(path) > MAX_PATH_BYTES) throw new Error(`${path} is too long for a socket.`);
      if ((await lookAt(path)) === 'foreign') throw new Error(`${path} belongs to another account.`);
      await rm(path, { force: true }); // what a killed process has left
    }
    // Half open, since a caller may end its side after the request and still wait for the reply.
    const server = createServer({ allowHalfOpen: true }, this.accept);
    await listen(server, path);
    this.#servers.set(path, server);
  }

  async #refresh(): Promise<void> {
    if (this.isWindows) return;
    for (const [path, server] of this.#servers) {
      const now = new Date();
      const isGone = await utimes(path, now, now).then(() => false, isMissing);
      if (!isGone || !this.#servers.has(path)) continue;
      server.close(); // first, since it takes with it whatever has its name
      await this.#listen(path);
    }
  }
}

/** An application of an earlier version listens without a lock. */
async function lockAlone(folder: string, paths: readonly string[], system: NodeJS.Platform): Promise<Unlock> {
  for (const end = performance.now() + PATIENCE_MS; ; await wait(20)) {
    if ((await Promise.all(paths.map((path) => isServed(path, system)))).includes(true)) throw new OwnerRunning();
    const unlock = await lockFolder(folder, system);
    if (unlock) return unlock;
    if (performance.now() > end) throw new OwnerRunning();
  }
}

async function lookAt(path: string): Promise<'nothing' | 'own' | 'foreign'> {
  try {
    return (await lstat(path)).uid === process.getuid?.() ? 'own' : 'foreign';
  } catch (error) {
    if (isMissing(error)) return 'nothing';
    throw error;
  }
}

async function isServed(path: string, system: NodeJS.Platform): Promise<boolean> {
  if (system !== 'win32' && (await lookAt(path)) !== 'own') return false;
  return new Promise((resolve, reject) => {
    const socket = connect(path, () => {
      socket.destroy();
      resolve(true);
    });
    // Only a refusal says that nobody listens. A host that is merely slow must not lose its socket, and one that ends in
    // this very moment resets what it has not heard yet.
    socket.on('error', (error) => {
      if (failedWith(error, 'ECONNRESET')) resolve(isServed(path, system));
      else if (failedWith(error, 'ECONNREFUSED', 'ENOENT')) resolve(false);
      else reject(error);
    });
  });
}
