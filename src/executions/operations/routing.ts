import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import { routing as family, type SpecialistsSchema } from '../../contracts/executions/routing.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import { listPage } from '../../kernel/pages.js';
import { cutText } from '../../kernel/text.js';
import type { RoutingCandidate } from '../routing/agent-routing.js';
import { createRouting, type RoutingServices } from '../routing/create-routing.js';

export function routingHandlers(services: RoutingServices) {
  const { destinations, described, handoffs } = createRouting(services);
  return serve(family, {
    'agents.specialists': async (page) => {
      const all = await destinations();
      const candidates = await described(all.slice(page.offset, page.offset + page.limit));
      // Those after them are only counted.
      const rows = [...all.slice(0, page.offset), ...candidates, ...all.slice(page.offset + page.limit)];
      const { items, ...end } = listPage(rows, page, shownCandidate);
      return { specialists: items, ...end };
    },
    'agents.route': async ({ context }, { agent }) => {
      if (agent?.agentId !== ASSISTANT_ID) {
        throw new Refusal('AGENT_CONFLICT', 'Only active primary assistant can route its current request.');
      }
      const decision = await handoffs.decide(agent, context);
      if (decision.source === 'language-model') return { status: 'fallback' as const, ...decision };
      return handoffs.request(agent, { targetId: decision.targetId, context });
    },
    'agents.handoff': async (request, { agent }) => {
      if (agent?.agentId !== ASSISTANT_ID) {
        throw new Refusal('AGENT_CONFLICT', 'Only an active primary assistant execution can request handoff.');
      }
      return handoffs.request(agent, request);
    },
    'agents.handoff.continue': async ({ executionId }, { agent }) => {
      if (agent) {
        const detail = 'Continue handoff through the visible UI or CLI, not from an Agent.';
        throw new Refusal('AGENT_CONFLICT', detail);
      }
      return handoffs.continue(executionId);
    },
  });
}

function shownCandidate(candidate: RoutingCandidate): SpecialistsSchema['specialists'][number] {
  const name = cutText(candidate.name, { units: 80 });
  const purpose = cutText(candidate.purpose, { units: 250 });
  const when = cutText(candidate.when, { units: 250 });
  const summaryOnly = name !== candidate.name || purpose !== candidate.purpose || when !== candidate.when;
  return { ...candidate, name, purpose, when, summaryOnly };
}
