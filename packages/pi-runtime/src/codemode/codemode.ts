import type { ExtensionFactory } from '../extensions/runner.js';
import { isRecord } from '../json.js';
import { builtinTool, textResult } from '../tools/builtin.js';
import type { SessionTools, Tool } from '../types.js';
import { findTools } from './find-tools.js';
import type { ScriptQuestion } from './script-messages.js';
import { Turns } from './turns.js';

/** How many calls of a script work side by side. */
const MOST_CALLS = 8;

/** Lets the model combine the tools of the session in scripts. */
export const createCodemodeExtension = (): ExtensionFactory =>
  function codemode(session) {
    session.registerTool(createCodemodeTool());
  };

function createCodemodeTool(): Tool {
  let store = '{}';
  return builtinTool({
    name: 'codemode',
    label: 'Run script',
    description: [
      'Run JavaScript that calls your other tools: to repeat calls, to make independent ones side by side, and to filter long results before you read them.',
      'The code is the body of an async function, and what it returns is the result.',
      'await tools.NAME(args) gives the text that the tool answers, and throws when it fails: catch what may fail, and return what failed beside what went well.',
      'await search("words") gives [{name, description}] of the tools that fit.',
      'store is an object in which your next scripts find what you keep, as far as JSON can hold it.',
      'There is nothing else around the script: no files, network, modules, console or timers. It may compute for 5 seconds, waiting for tools not counted, and use 64 MB.',
    ].join(' '),
    parameters: {
      type: 'object',
      properties: { code: { type: 'string', description: 'For example: return await tools.ls({ path: "." });' } },
      required: ['code'],
      additionalProperties: false,
    },
    async run({ code }, signal = new AbortController().signal, others) {
      const { runScript } = await import('./script-run.js'); // many sessions never run one
      const result = await runScript({ code, store }, answerWith(others), signal);
      store = result.store ?? store;
      return { ...textResult(result.text || '[The script returned nothing.]'), isError: result.isError };
    },
  });
}

function answerWith(others: SessionTools | undefined) {
  const alone = new Turns(1);
  const together = new Turns(MOST_CALLS);
  return async ({ tool: name, text }: ScriptQuestion, signal: AbortSignal): Promise<string> => {
    if (name === undefined) return JSON.stringify(findTools(others, text));
    if (!others) throw new Error('There are no tools here.');
    if (name === 'codemode') throw new Error('A script cannot run another one.');
    const args: unknown = JSON.parse(text);
    if (!isRecord(args)) throw new Error(`Give the arguments of ${name} as an object.`);
    const tool = others.all.find((candidate) => candidate.name === name);
    const turns = tool?.executionMode === 'sequential' ? alone : together;
    const { content, isError } = await turns.take(() => others.call(name, args, signal));
    const answer = content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n');
    if (isError) throw new Error(answer);
    return answer;
  };
}
