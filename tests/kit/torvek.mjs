// Stands in for the device tool of the vopra service. `installTorvek` puts it beside the world that it speaks of.
import { appendFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const folder = import.meta.dirname;
const args = process.argv.slice(2);
const world = JSON.parse(readFileSync(join(folder, 'world.json'), 'utf8'));
const at = (name) => join(process.env.HOME, name);
const option = (name) => args[args.indexOf(name) + 1];
const read = (path) => {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
};

appendFileSync(
  join(folder, 'commands.jsonl'),
  `${JSON.stringify({ args, pid: process.pid, environment: Object.keys(process.env).sort() })}\n`,
);
if (world.isStubborn) for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) process.on(signal, () => {});
const wait = world.waits[args[0]];
if (wait) await new Promise((resolve) => setTimeout(resolve, wait));

const session = () => {
  const known = JSON.parse(read(at('session.json')) ?? 'null');
  return JSON.stringify(known ? { ...known, rootReachable: world.isReachable } : { state: 'signed-out' });
};

/** Exit codes tell why a sign-in failed. */
function login() {
  const account = option('--account');
  const known = world.accounts[account];
  if (!world.isReachable) process.exit(5);
  if (known === undefined || readFileSync(0, 'utf8') !== `${known}\n`) process.exit(3);
  if (world.mustChangePassword) process.exit(4);
  const signedIn = { state: 'signed-in', account, rootUrl: option('--root'), expiry: '2027-12-31' };
  writeFileSync(at('session.json'), JSON.stringify(signedIn));
}

/** A long output is kept, and fetched in slices. */
function shown(text) {
  if (text.length <= world.keepsAbove) return text;
  mkdirSync(at('outputs'), { recursive: true });
  const id = `out_${process.pid}`;
  writeFileSync(at(`outputs/${id}`), text);
  return `output_id: ${id}\noutput_next:\ntorvek output slice ${id} --offset 0 --limit 64000\n\n${text.slice(0, 200)}`;
}

/** Counted in characters; most texts have one for each unit. */
const sliceOf = (text, offset, limit) =>
  /^[\0-\uffff]*$/.test(text) && !/[\ud800-\udfff]/.test(text)
    ? text.slice(offset, offset + limit)
    : [...text].slice(offset, offset + limit).join('');

function kept([, ask, id]) {
  const text = read(at(`outputs/${id}`));
  if (text === undefined) process.exit(1);
  const count = /[\ud800-\udfff]/.test(text) ? [...text].length : text.length;
  if (ask === 'meta') return `output_id: ${id}\ntotal_runes: ${count}\ntotal_bytes: ${Buffer.byteLength(text)}\n`;
  const [offset, limit] = [Number(option('--offset')), Number(option('--limit'))];
  const next = offset + limit;
  const header = `output_id: ${id}\noutput_next:\ntorvek output slice ${id} --offset ${next} --limit 64000\n\n`;
  return (next < count ? header : '') + sliceOf(text, offset, limit);
}

function answer() {
  const [family, verb] = args;
  if (args.at(-1) === '--help') return `Usage: torvek ${args.slice(0, -1).join(' ')}\n`;
  if (family === '--version') return 'torvek 3.1.4\nbuilt for tests\n';
  if (family === 'session') {
    if (verb === 'login') login();
    if (verb === 'logout') rmSync(at('session.json'), { force: true });
    return session();
  }
  if (family === 'output') return kept(args);
  const text = world.answers[`${family} ${verb}`];
  if (text === undefined) {
    console.error(`Nothing is known of "${args.join(' ')}".`);
    process.exit(1);
  }
  return shown(typeof text === 'string' ? text : JSON.stringify(text));
}

process.stdout.write(answer());
