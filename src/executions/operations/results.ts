import type { AgentSessions } from '../../agents/service.js';
import { results as family } from '../../contracts/executions/results.js';
import { serve } from '../../contracts/serve.js';
import type { SessionResults } from '../results/session-results.js';

export interface ResultServices {
  readonly results: Pick<SessionResults, 'read' | 'save'>;
  readonly sessions: Pick<AgentSessions, 'current'>;
}

export const resultHandlers = ({ results, sessions }: ResultServices) =>
  serve(family, {
    'sessions.results': async (card) => results.read(card, await sessions.current(card.agentId)),
    'sessions.saveResult': async (card) => results.save(card, await sessions.current(card.agentId)),
  });
