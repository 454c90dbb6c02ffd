import { type IconChooser, pickGroupIcon } from '../agents/icon-choice.js';
import type { Handlers } from '../contracts/operation.js';
import type { organization } from '../contracts/organization.js';
import { type AgentWork, archiveAgent } from './agent-work.js';
import type { Call } from './call.js';

/** The chooser is asked whatever the settings say of avatars: here the user asks for one icon. */
export const organizationHandlers = (work: AgentWork, chooser: IconChooser): Handlers<typeof organization, Call> => ({
  'agents.groups.list': () => work.agents.groups(),
  'agents.groups.save': (change) => work.agents.saveGroup(change),
  'agents.groups.suggestIcon': ({ name }) => pickGroupIcon(chooser, name),
  'agents.organize': (change) => work.agents.organize(change),
  'agents.archive': (request) => archiveAgent(work, request),
});
