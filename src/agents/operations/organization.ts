import { organization } from '../../contracts/agents/organization.js';
import { serve } from '../../contracts/serve.js';
import type { Kivo } from '../../models/service.js';
import { type AgentWork, archiveAgent } from '../agent-work.js';
import { pickGroupIcon } from '../icon-choice.js';

export interface OrganizationServices extends AgentWork {
  /** Asked whatever the settings say of avatars: here the user asks for one icon. */
  readonly kivo: Kivo;
}

export const organizationHandlers = ({ kivo, ...work }: OrganizationServices) =>
  serve(organization, {
    'agents.groups.list': () => work.agents.groups(),
    'agents.groups.save': (change) => work.agents.saveGroup(change),
    'agents.groups.suggestIcon': ({ name }) => pickGroupIcon(kivo, name),
    'agents.organize': (change) => work.agents.organize(change),
    'agents.archive': (request) => archiveAgent(work, request),
  });
