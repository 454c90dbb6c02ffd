import { resolve } from 'node:path';
import {
  createEditToolDefinition,
  createFindToolDefinition,
  createGrepToolDefinition,
  createLsToolDefinition,
  createWriteToolDefinition,
  defineTool,
  globMatcher,
  resolvePath,
  type Tool,
} from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { GuardOptions } from './file-guard.js';
import { type SearchRequest, searchFiles } from './file-search.js';
import { GuardedFiles } from './guarded-files.js';
import { createReadTool } from './read-tool.js';
import type { ResourceSnapshot } from './resource-snapshot.js';
import { spelledPath } from './spelled-path.js';

/**
 * The file tools of an agent. `authorize` is asked about every path that is read from the disk, and again when its
 * content has been read.
 */
export function createBasicTools(context: AgentContext, options: GuardOptions, snapshot: ResourceSnapshot): Tool[] {
  const root = resolve(context.cwd);
  const files = new GuardedFiles(context, options, snapshot);
  const exists = (path: string) => files.exists(path);
  const tools: Tool[] = [
    createReadTool(root, { access: (path) => files.findToRead(path), readFile: (path) => files.read(path) }),
    createWriteToolDefinition(root, {
      // The folder is made with the file, when everything else is known to be right.
      operations: { mkdir: async () => {}, writeFile: (path, text) => files.write(path, text) },
    }),
    createEditToolDefinition(root, {
      operations: {
        access: (path) => files.findToEdit(path),
        readFile: (path) => files.readToEdit(path),
        writeFile: (path, text) => files.write(path, text),
      },
    }),
    createLsToolDefinition(root, {
      operations: {
        exists,
        stat: async (path) => {
          const isFolder = await files.isFolder(path);
          return { isDirectory: () => isFolder };
        },
        readdir: (path) => files.namesIn(path),
      },
    }),
    {
      ...createFindToolDefinition(root, {
        operations: {
          exists,
          glob: async (pattern, folder, { limit, signal }) => {
            const isWanted = globMatcher(pattern);
            const found = await files.filesBelow(folder, signal);
            return found.flatMap(({ path, name }) => (isWanted(name) ? [path] : [])).slice(0, limit);
          },
        },
      }),
      description: 'Find files by name, in a folder and all folders below it. Skips application metadata.',
    },
    {
      ...createGrepToolDefinition(root),
      description:
        'Search file contents by literal text or regular expression in the selected directory. Skips application metadata; bounded search without external binaries. Of Word, Excel, PowerPoint and PDF files it searches the text.',
      execute: (_callId, args, signal) => searchFiles(files, root, args as unknown as SearchRequest, signal),
    },
  ];
  return tools.map((tool) => defineTool(withPlace(tool, files, root)));
}

/** What the agent was given, or writes in another way than we do, is looked for at its one place. */
function withPlace(tool: Tool, files: GuardedFiles, root: string): Tool {
  return {
    ...tool,
    execute: async (callId, args, ...others) => {
      const { path = '.' } = args as { path?: string };
      const asked = resolvePath(root, path);
      const written = files.placeOf(asked);
      const place = tool.name === 'write' ? written : await spelledPath(files, written);
      return tool.execute(callId, place === asked ? args : { ...args, path: place }, ...others);
    },
  };
}
