import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { runProgram } from '../../kernel/run-program.js';
import { freePort } from '../../platform/free-port.fixture.js';

const debian = '/usr/lib/postgresql';
const folders = [
  ...(existsSync(debian) ? readdirSync(debian).map((version) => join(debian, version, 'bin')) : []),
  ...(process.env.PATH ?? '').split(':'),
];
/** The folder of the server's programs, where it is installed. */
export const postgresPrograms = folders.find((folder) => existsSync(join(folder, 'initdb')));

/** Keeps one connection for many clients, where it is installed. */
export const pooler = ['/usr/sbin', ...folders].map((folder) => join(folder, 'pgbouncer')).find(existsSync);

/** None of these programs runs as root. */
function userOfPrograms() {
  const idOf = (flag: string) => Number(spawnSync('id', [flag, 'postgres'], { encoding: 'utf8' }).stdout);
  return process.getuid?.() === 0 ? { uid: idOf('-u'), gid: idOf('-g') } : {};
}

/** A server of this test file alone, which closes it. */
export async function startPostgres(programs: string) {
  const user = userOfPrograms();
  // The temporary folder of a whole run of tests is closed to other users.
  const home = mkdtempSync(join(user.uid ? '/tmp' : tmpdir(), 'postgres-'));
  const password = 'open sesame';
  writeFileSync(join(home, 'password'), password);
  if (user.uid) for (const path of [home, join(home, 'password')]) chownSync(path, user.uid, user.gid);

  const data = join(home, 'data');
  const access = ['-U', 'owner', '-A', 'scram-sha-256', `--pwfile=${join(home, 'password')}`];
  // Not what the locale of this computer says: where there is none, the server would count bytes.
  const first = ['-D', data, ...access, '--encoding=UTF8', '--no-locale', '--no-sync'];
  const made = spawnSync(join(programs, 'initdb'), first, { ...user, cwd: home, encoding: 'utf8' });
  if (made.status !== 0) throw new Error(`initdb failed: ${made.stderr}`);
  const port = await freePort();
  const options = ['-D', data, '-p', `${port}`, '-k', home, '-h', '127.0.0.1', '-F'];
  const server = spawn(join(programs, 'postgres'), options, { ...user, cwd: home, stdio: 'ignore' });
  const ended = new Promise((resolve) => server.once('exit', resolve));
  const close = async () => {
    server.kill('SIGINT');
    await ended;
    rmSync(home, { recursive: true });
  };
  /** Asks the server as its owner, without the application. */
  const sql = async (text: string) => {
    const connection = ['-h', '127.0.0.1', '-p', `${port}`, '-U', 'owner', '-d', 'postgres'];
    const { stdout } = await runProgram(join(programs, 'psql'), {
      args: [...connection, '-XtAc', text],
      env: { PGPASSWORD: password },
      ...{ timeoutMs: 60_000, maxBytes: 10_000 },
    });
    return stdout.toString().trim();
  };
  await vi.waitFor(() => sql('SELECT 1'));
  const config = { engine: 'postgresql', host: '127.0.0.1', port, database: 'postgres', username: 'owner' } as const;
  return { config: { ...config, tls: 'disable' } as const, password, sql, close, home };
}

/** Stands before the server until the test ends, with a single connection to it. */
export async function startPooler(
  program: string,
  { config, password, home }: Awaited<ReturnType<typeof startPostgres>>,
) {
  const port = await freePort();
  const [settings, users] = [join(home, 'pooler.ini'), join(home, 'users')];
  writeFileSync(users, `"${config.username}" "${password}"`);
  const place = `host=${config.host} port=${config.port} user=${config.username} password='${password}'`;
  const limits = ['pool_mode=transaction', 'default_pool_size=1', 'unix_socket_dir=', 'auth_type=plain'];
  const own = [`listen_addr=${config.host}`, `listen_port=${port}`, `auth_file=${users}`, ...limits];
  writeFileSync(settings, ['[databases]', `* = ${place}`, '[pgbouncer]', ...own].join('\n'));
  const pooler = spawn(program, [settings], { ...userOfPrograms(), stdio: 'ignore' });
  onTestFinished(() => void pooler.kill('SIGKILL'));
  await vi.waitFor(async () => {
    const client = connect(port, config.host);
    await once(client, 'connect');
    client.destroy();
  });
  return { ...config, port };
}
