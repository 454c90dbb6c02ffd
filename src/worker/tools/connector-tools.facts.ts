import { z } from 'zod';
import { connectorRequests } from './connector-requests.js';
import { parametersOf } from './write-output-arguments.js';

/** The tools for connected accounts as a model is told of them, but for the accounts that a task has. */
export const connectorTools = connectorRequests.map(({ input, accountText, ...request }) => {
  const account = accountText ? z.string().describe(accountText) : z.string();
  return { ...request, parameters: parametersOf(input.extend({ [request.account]: account })) };
});
