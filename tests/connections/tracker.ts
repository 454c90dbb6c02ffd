import { chmod, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Notes every call with its environment, before it does anything. "slow" never ends by itself. */
const program = `#!${process.execPath}
const { appendFileSync, readFileSync, writeFileSync } = require('node:fs');
const place = __dirname;
const [command, ...args] = process.argv.slice(2);
appendFileSync(place + '/tracker.log', JSON.stringify({ command, args, env: process.env, cwd: process.cwd(), pid: process.pid }) + '\\n');
const { user, titles } = JSON.parse(readFileSync(place + '/tracker.json', 'utf8'));
const say = (value) => process.stdout.write(JSON.stringify(value));
const commands = {
  whoami: () => say({ user }),
  items: () => say({ items: titles.map((title, id) => ({ id, title })) }),
  item: () => say({ id: Number(args[0]), title: titles[args[0]] }),
  add() {
    const title = args[0].slice('--title='.length);
    writeFileSync(place + '/tracker.json', JSON.stringify({ user, titles: [...titles, title] }));
    say({ id: titles.length });
  },
  slow: () => setInterval(() => {}, 1000),
};
commands[command]();
`;

interface Call {
  readonly command: string;
  readonly args: readonly string[];
  readonly env: Readonly<Record<string, string>>;
  readonly cwd: string;
  readonly pid: number;
}

const text = (name: string) => ({ name, type: 'string', required: true, description: '' });
const read = (id: string, argv: readonly string[], fields: readonly object[], parameters: readonly object[] = []) => ({
  ...{ id, description: id, access: 'read', parameters, argv },
  response: { format: 'json', fields },
});

/** A small issue tracker with a command of its own, as a user would describe it. Its program stands in the folder. */
export async function openTracker(folder: string) {
  const executable = join(folder, 'tracker');
  await writeFile(executable, program);
  await chmod(executable, 0o700);
  await writeFile(join(folder, 'tracker.json'), '{"user":"ada","titles":["First"]}');
  const definition = {
    id: 'tracker',
    label: 'Tracker',
    transport: 'cli',
    executable,
    auth: {
      ...{ kind: 'external', instructions: 'Run tracker login.', command: ['tracker', 'login'] },
      ...{ probe: 'whoami', identityPath: 'user' },
    },
    operations: [
      read('whoami', ['whoami'], [{ path: 'user', type: 'string', required: true }]),
      read('items', ['items'], [{ path: 'items.*.title', type: 'string', required: true }]),
      read('item', ['item', '{{id}}'], [], [{ ...text('id'), type: 'integer' }]),
      read('slow', ['slow'], []),
      {
        ...{ id: 'add', description: 'Add an item', access: 'write', parameters: [text('title')] },
        argv: ['add', '--title={{title}}'],
        response: { format: 'json', fields: [{ path: 'id', type: 'integer', required: true }] },
        verify: { operation: 'item', parameters: { id: '{{result.id}}' }, equals: { title: '{{title}}' } },
      },
    ],
  };
  return {
    definition,
    titles: async (): Promise<string[]> => JSON.parse(await readFile(join(folder, 'tracker.json'), 'utf8')).titles,
    calls: async (): Promise<Call[]> => {
      const log = await readFile(join(folder, 'tracker.log'), 'utf8').catch(() => '');
      return log
        .split('\n')
        .filter(Boolean)
        .map((line) => JSON.parse(line));
    },
  };
}
