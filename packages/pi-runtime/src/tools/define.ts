import type { Tool } from '../types.js';

/** Checks what would otherwise make a provider refuse every request of the session, and gives the tool back. */
export function defineTool<Defined extends Tool>(tool: Defined): Defined {
  if (!/^[A-Za-z0-9_-]{1,64}$/.test(tool.name)) {
    throw new Error(`The tool name "${tool.name}" must be 1 to 64 letters, digits, "_" or "-".`);
  }
  if (tool.parameters.type !== 'object') throw new Error(`The parameters of "${tool.name}" must describe an object.`);
  return tool;
}
