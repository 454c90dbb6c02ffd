import type { ExtensionFactory } from '../extensions/runner.js';
import { builtinTool, textResult } from '../tools/builtin.js';
import { findTools } from './find-tools.js';

/** Lets the model find those tools of the session that its requests leave out. */
export const createToolSearchExtension = (): ExtensionFactory =>
  function toolSearch(session) {
    session.registerTool(
      builtinTool({
        name: 'tool_search',
        label: 'Search tools',
        description:
          'Find tools that you do not see yet, by words of their name or description. You can call what is found from your next answer on.',
        parameters: {
          type: 'object',
          properties: { query: { type: 'string', description: 'Words such as "github issue".' } },
          required: ['query'],
          additionalProperties: false,
        },
        run: async ({ query }, _signal, others) => textResult(JSON.stringify(findTools(others, query))),
      }),
    );
  };
