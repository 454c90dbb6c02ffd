import { join } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ExecutionStartSchema } from '../../contracts/executions/execution.js';
import { uploadPath } from './uploads.js';

/** How the agent is told of an upload: in a coding workspace, relative paths mean its project. */
export const shownUpload = ({ coding, directory }: Pick<AgentRecordSchema, 'coding' | 'directory'>, name: string) =>
  coding ? join(directory, uploadPath(name)) : uploadPath(name);

/** What the agent is asked to do; empty when there is nothing to ask. */
export function taskOf(
  { prompt, images = [], files = [], intent }: ExecutionStartSchema,
  agent: Pick<AgentRecordSchema, 'coding' | 'directory' | 'defaultTask'>,
): string {
  if (prompt !== undefined) return prompt;
  const paths = files.map(({ name }) => shownUpload(agent, name)).join(', ');
  if (images.length > 0 && files.length > 0) {
    return `Please describe or analyze the attached images. The user also uploaded file(s) to the working directory: ${paths}. Acknowledge the uploaded file(s) briefly and wait for the user's instructions on how to use them; do not read, analyze, or assume any task for the file(s) yet.`;
  }
  if (images.length > 0) return 'Please describe or analyze the attached images.';
  if (files.length > 0) {
    return `The user uploaded file(s) to the working directory: ${paths}. Acknowledge the upload briefly and wait for the user's instructions on how to use the file(s); do not read, analyze, or assume any task yet.`;
  }
  return intent === 'activation' ? agent.defaultTask : '';
}
