// Measures what the user waits for, each path beside a baseline of the same minute. Nothing fails on a slow day.
import { spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createConnection } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

const root = resolve(import.meta.dirname, '..');
const bin = (name) => join(root, 'bin', name);
const directory = mkdtempSync(join(tmpdir(), 'ulmira-bench-'));
const env = { ...process.env, RURAVO_DATA_DIR: directory, RURAVO_DESKTOP: 'off' };

const median = (values) => values.toSorted((a, b) => a - b)[values.length >> 1];

async function repeat(times, measure) {
  const values = [];
  for (let i = 0; i < times; i++) values.push(await measure());
  return median(values);
}

const timed = (work) => async () => {
  const started = performance.now();
  await work();
  return performance.now() - started;
};

function ask(operation, input) {
  const { stdout } = spawnSync(process.execPath, [bin('ruruvevev'), 'call', operation, '--stdin'], {
    env,
    input: JSON.stringify(input ?? {}),
    encoding: 'utf8',
  });
  const reply = JSON.parse(stdout);
  if (!reply.ok) throw new Error(`${operation}: ${reply.error.message}`);
  return reply.data;
}

let host;

/** Starts the host and waits for its word that it runs. */
async function start() {
  host = spawn(process.execPath, [bin('ulmira')], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  for await (const text of host.stdout) if (String(text).includes(' is running with ')) return;
  throw new Error('The host ended instead of starting.');
}

async function stop() {
  const ended = new Promise((done) => host.once('close', done));
  host.kill('SIGTERM');
  await ended;
}

/** The least that a host could do: load Node and listen. */
async function startEmptyHost() {
  const socket = join(directory, 'empty.sock');
  const listen = `require('net').createServer((s) => s.end('x')).listen(${JSON.stringify(socket)}, () => console.log('up'))`;
  const empty = spawn(process.execPath, ['-e', listen], { stdio: ['ignore', 'pipe', 'inherit'] });
  await new Promise((up) => empty.stdout.once('data', up));
  await new Promise((answered) => createConnection(socket).once('data', answered));
  empty.kill('SIGKILL');
}

function createAgents(count) {
  for (let i = 0; i < count; i++) {
    const request = { operation: 'agents.create', input: { name: `Agent ${i}` }, idempotencyKey: `bench-${i}` };
    spawnSync(
      process.execPath,
      [bin('ruruvevev'), 'call', request.operation, '--stdin', '--idempotency-key', request.idempotencyKey],
      {
        env,
        input: JSON.stringify(request.input),
      },
    );
  }
}

const rows = [];
const row = (path, value, baseline, budget) =>
  rows.push({
    path,
    ...(baseline
      ? {
          measured: `${value.toFixed(0)} ms`,
          baseline: `${baseline.toFixed(0)} ms`,
          ratio: (value / baseline).toFixed(2),
        }
      : { measured: value }),
    budget,
  });

try {
  await start();
  const client = await repeat(
    15,
    timed(() => ask('app.status')),
  );
  const node = await repeat(
    15,
    timed(() => spawnSync(process.execPath, ['-e', '0'])),
  );
  row('ruruvevev app status', client, node, '1.5 × node -e 0');

  createAgents(200);
  await stop();
  const began = await repeat(5, async () => {
    const spent = await timed(start)();
    await stop();
    return spent;
  });
  row('start until the endpoint answers, 200 agents', began, await repeat(5, timed(startEmptyHost)), '1 s');

  await start();
  await pause(3_000);
  const stat = () => readFileSync(`/proc/${host.pid}/stat`, 'utf8').split(' ');
  if (process.platform === 'linux') {
    const used = () => Number(stat()[13]) + Number(stat()[14]);
    const before = used();
    await pause(5_000);
    const memory = Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${host.pid}/status`, 'utf8'))?.[1]) / 1024;
    row(
      'host at rest, 200 agents',
      `${memory.toFixed(0)} MB, ${((used() - before) / 5).toFixed(1)} % of a core`,
      undefined,
      '150 MB, no measurable CPU',
    );
  }
  await stop();
} finally {
  host?.kill('SIGKILL');
  rmSync(directory, { recursive: true, force: true });
}
console.table(Object.fromEntries(rows.map(({ path, ...rest }) => [path, rest])));
