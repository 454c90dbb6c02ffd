import { improvements as family } from '../../contracts/improvement/improvements.js';
import { serve } from '../../contracts/serve.js';
import { type StartServices, startExecution } from '../../executions/service.js';
import type { Improving } from '../service.js';

export const improvementHandlers = ({ improvements, evolution, ...services }: Improving & StartServices) =>
  serve(family, {
    'agents.improvements.prepare': (request) => improvements.prepare(request),
    'agents.improvements.list': (page) => improvements.list(page),
    'agents.improvements.inspect': (page) => improvements.inspect(page),
    'agents.improvements.apply': (request) => improvements.apply(request),
    'agents.improvements.rollback': (request) => improvements.rollback(request),
    'agents.improvements.history': (page) => improvements.history(page),
    'agents.improvements.restore': (request) => improvements.restore(request),
    'agents.improvements.trial': async (trial, call) => {
      const { agentId, expectedRevision, improvementId } = trial;
      const trialGuard = { agentId, expectedRevision, improvementId };
      const request = await improvements.trial(trial);
      const outcome = await startExecution({ services, request, call: { ...call, trialGuard } });
      await improvements
        .recordTrial({ agentId, improvementId }, outcome.id)
        .catch((error) => console.error('Trial started; improvement receipt could not be saved:', error));
      return outcome;
    },
    'agents.improvements.evolve': (input, call) => evolution.evolve(input, call),
  });
