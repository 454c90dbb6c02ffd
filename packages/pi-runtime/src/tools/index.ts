import type { Tool } from '../types.js';
import { createBashToolDefinition } from './bash.js';
import { createEditToolDefinition } from './edit.js';
import { createFindToolDefinition } from './find.js';
import { createGrepToolDefinition } from './grep.js';
import { createLsToolDefinition } from './ls.js';
import { createReadToolDefinition } from './read.js';
import { createWriteToolDefinition } from './write.js';

export { createBashToolDefinition, createPowerShellToolDefinition } from './bash.js';
export { type FileContent, toUtf8 } from './content.js';
export { defineTool } from './define.js';
export { createEditToolDefinition, type EditOperations } from './edit.js';
export { type FileOperations, fileOperations } from './files.js';
export { createFindToolDefinition, type FindOperations, findOperations } from './find.js';
export { globMatcher } from './glob.js';
export { createGrepToolDefinition, type GrepOperations, grepOperations } from './grep.js';
export { createLsToolDefinition, type LsOperations } from './ls.js';
export { resolvePath } from './paths.js';
export { type BashOperations, type ExecOptions, type ExecResult, powerShell, processOperations } from './processes.js';
export { createReadToolDefinition, type ReadOperations } from './read.js';
export { type TextMatcher, textMatcher } from './text-matcher.js';
export { createWriteToolDefinition, type WriteOperations } from './write.js';

/** The tools of a session that names no others. */
export function createBuiltinTools(cwd: string): Tool[] {
  return [
    createReadToolDefinition(cwd),
    createWriteToolDefinition(cwd),
    createEditToolDefinition(cwd),
    createLsToolDefinition(cwd),
    createFindToolDefinition(cwd),
    createGrepToolDefinition(cwd),
    createBashToolDefinition(cwd),
  ];
}
