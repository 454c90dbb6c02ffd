import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import { APPLICATION_NAME } from '../../contracts/application.js';
import type { AgentDirectoryRow } from './agent-directory.js';
import { phrase } from './language/translate.js';

/** Whom a message can be for: an agent of the directory or, until that has been read, `ask` or `create`. */
export type ChatTarget = Pick<AgentDirectoryRow, 'id' | 'name' | 'kind' | 'description'> &
  Partial<Pick<AgentDirectoryRow, 'tier' | 'freshOnActivation' | 'ownership' | 'icon'>>;

export const ask: ChatTarget = {
  id: ASSISTANT_ID,
  name: `Ask ${APPLICATION_NAME}`,
  kind: 'ask',
  description: phrase('Your workspace assistant'),
};

export const create: ChatTarget = {
  id: 'create-agent',
  name: phrase('Create Agent'),
  kind: 'create',
  description: phrase('Shape a task into a reusable agent'),
};
