// A model provider to try the application with: node tests/kit/scripted-provider-cli.mjs --port 4010
// It repeats what it is told. A line with: call read {"path":"a.txt"} makes it call that tool and repeat the result.
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { build } from 'esbuild';

const { values } = parseArgs({ options: { port: { type: 'string', default: '4010' } } });
const built = await build({
  entryPoints: [fileURLToPath(new URL('./scripted-provider.ts', import.meta.url))],
  bundle: true,
  platform: 'node',
  format: 'esm',
  write: false,
});
const { startScriptedProvider } = await import(
  `data:text/javascript;base64,${Buffer.from(built.outputFiles[0].contents).toString('base64')}`
);

const provider = await startScriptedProvider({ port: Number(values.port) });
provider.otherwise(({ messages, prompt, tools }) => {
  const last = messages.at(-1);
  if (last?.role === 'tool') return [{ text: `The tool answered: ${last.text}` }];
  const [, tool, args = '{}'] = /\bcall (\w+) *(\{.*\})?/.exec(prompt) ?? [];
  if (tools.includes(tool)) return [{ call: tool, arguments: JSON.parse(args) }];
  return `You said: ${prompt}`.split(/(?<= )/).flatMap((text) => [{ text }, { wait: 15 }]);
});
console.log(`Listening on ${provider.url}`);
