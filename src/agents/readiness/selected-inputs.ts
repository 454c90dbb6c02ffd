import { constants } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { isAbsolute, resolve } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { FieldErrorSchema } from '../../contracts/agents/agents.js';

/** What is wrong with the inputs now. `absoluteOnly` is for an agent whose own directory does not exist yet. */
export async function selectedInputErrors(
  directory: string,
  inputs: readonly string[],
  absoluteOnly = false,
): Promise<FieldErrorSchema[]> {
  return (await unreadable(directory, inputs, absoluteOnly)).map(({ field }) => ({
    field,
    message:
      'Selected input is missing, unreadable or unsupported. Use the exact path without labels or annotations; keep required inputs and correct their paths.',
  }));
}

/** What is wrong with the inputs now, told as what the agent has to do without. */
export async function inputWarnings({
  directory,
  inputs,
}: Pick<AgentRecordSchema, 'directory' | 'inputs'>): Promise<FieldErrorSchema[]> {
  return (await unreadable(directory, inputs)).map(({ field, input }) => ({
    field,
    message: `Skipped unavailable input ${JSON.stringify(input)}. It is missing, unreadable or unsupported. Correct the path in Agent Settings. Other work can continue.`,
  }));
}

async function unreadable(directory: string, inputs: readonly string[], absoluteOnly = false) {
  const found: { field: string; input: string }[] = [];
  for (const [index, input] of inputs.entries()) {
    if (absoluteOnly && !isAbsolute(input)) continue;
    if (!(await isReadable(resolve(directory, input)))) found.push({ field: `inputs.${index}`, input });
  }
  return found;
}

async function isReadable(path: string): Promise<boolean> {
  try {
    const entry = await stat(path);
    if (!entry.isFile() && !entry.isDirectory()) return false;
    await access(path, entry.isDirectory() ? constants.R_OK | constants.X_OK : constants.R_OK);
    return true;
  } catch {
    return false; // whatever the reason, the agent would meet it too
  }
}
