import { guidance as family } from '../../contracts/agents/guidance.js';
import { serve } from '../../contracts/serve.js';
import type { AgentGuidance } from '../guidance/agent-guidance.js';
import { suggestTitle, type TitleServices } from '../guidance/prompt-title.js';

export const guidanceHandlers = (services: TitleServices & { readonly guidance: AgentGuidance }) =>
  serve(family, {
    'agents.guidance.read': ({ agentId }) => services.guidance.read(agentId),
    'agents.guidance.change': (change) => services.guidance.change(change),
    'agents.guidance.suggest': (request) => services.guidance.suggest(request),
    'agents.guidance.title': ({ prompt }) => suggestTitle(services, prompt),
    'agents.guidance.record': (use) => services.guidance.record(use),
  });
