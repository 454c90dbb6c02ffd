import { evaluations as family } from '../../contracts/improvement/evaluations.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import { caseOf, offeredCases, RETIRED } from '../evaluation/cases.js';
import type { Improving } from '../service.js';

export const evaluationHandlers = ({ evaluations }: Pick<Improving, 'evaluations'>) =>
  serve(family, {
    'evaluations.cases': async () => ({
      cases: offeredCases.map(({ provenance: _, expected: _expected, prerequisites: _needed, ...summary }) => summary),
    }),
    'evaluations.case': async ({ caseId }) => {
      if (caseId !== RETIRED) return caseOf(caseId);
      const detail = 'Preference memory is unavailable; this historical case is retired.';
      throw new Refusal('INVALID_REQUEST', detail, ['caseId']);
    },
    'evaluations.plan': (plan) => evaluations.plan(plan),
    'evaluations.validate': (plan) => evaluations.plan(plan),
    'evaluations.start': (request, { key }) => evaluations.start(request, key),
    'evaluations.status': ({ id }) => evaluations.status(id),
    'evaluations.result': (page) => evaluations.result(page),
    'evaluations.history': (page) => evaluations.history(page),
    'evaluations.cancel': ({ id }) => evaluations.cancel(id),
  });
