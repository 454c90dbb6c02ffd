import { execution } from '../../contracts/executions/executions.js';
import { serve } from '../../contracts/serve.js';
import type { StartServices } from '../start/demand.js';
import { type FollowUpServices, FollowUps } from '../start/follow-ups.js';
import { startExecution } from '../start/start-execution.js';

export function executionHandlers(services: StartServices & FollowUpServices) {
  const followUps = new FollowUps(services);
  return serve(execution, {
    'execution.list': (page) => services.records.list(page),
    'execution.start': (request, call) => startExecution({ services, request, call }),
    'execution.status': (selection) => followUps.status(selection),
    'execution.output': (page) => followUps.output(page),
    'execution.message': (message) => followUps.message(message),
    'execution.cancel': (selection) => followUps.cancel(selection),
  });
}
