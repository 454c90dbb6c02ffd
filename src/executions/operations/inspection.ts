import { inspection as family } from '../../contracts/executions/inspection.js';
import { serve } from '../../contracts/serve.js';
import type { ExecutionInspection } from '../inspection/execution-inspection.js';

export const inspectionHandlers = ({ inspection }: { readonly inspection: ExecutionInspection }) =>
  serve(family, {
    'execution.inspect': (request) => inspection.inspect(request),
    'execution.audit': (event) => inspection.audits.add(event),
  });
