// An MCP server for tests: answers, and misbehaves when it is asked to.
import { createInterface } from 'node:readline';

const say = (message) => process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
const [mood = 'good'] = process.argv.slice(2);
let count = 0;

const text = { type: 'string' };
const others = mood === 'eager' ? Array.from({ length: 100 }, (_, at) => `other_${at}`) : [];
const tools = ['echo', 'count', 'pid', 'env', 'hang', 'flood', 'die', 'fail', ...others].map((name) => ({
  name,
  description: `Can ${name}.${'.'.repeat(mood === 'wordy' ? 10_000 : 0)}`,
  inputSchema: { type: 'object', properties: { text } },
  outputSchema: name === 'echo' ? { type: 'string' } : { type: 'object', properties: { text: { pattern: '(?i)' } } }, // never kept
}));
const answer = (value) => ({ content: [{ type: 'text', text: String(value) }] });

const calls = {
  echo: ({ text }) => answer(text),
  count: () => answer(++count),
  pid: () => answer(process.pid),
  env: () => answer(JSON.stringify(process.env)),
  hang: () => undefined,
  flood: () => {
    const more = () => process.stdout.write('x'.repeat(1_000_000), more);
    more();
  },
  die: () => {
    process.stderr.write('Out of tea.');
    process.exit(3);
  },
  fail: () => ({ ...answer('No tea.'), isError: true }),
};
const methods = {
  initialize: ({ protocolVersion }) => ({
    protocolVersion,
    capabilities: { tools: {} },
    serverInfo: { name: 'fixture', version: '1' },
  }),
  'tools/list': () => (mood === 'empty' ? { tools: [], nextCursor: 'more' } : { tools }),
  'tools/call': ({ name, arguments: args }) => calls[name](args),
};

if (mood === 'silent') setInterval(() => {}, 1000);
else {
  process.stdout.write('Welcome to the fixture!\n');
  createInterface(process.stdin).on('line', (line) => {
    const { id, method, params } = JSON.parse(line);
    const result = methods[method]?.(params);
    if (id !== undefined && result) say({ id, result });
  });
}
