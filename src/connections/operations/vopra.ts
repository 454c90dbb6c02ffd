import type { Call } from '../../contracts/call.js';
import { vopra as family } from '../../contracts/connections/vopra.js';
import { serve } from '../../contracts/serve.js';
import type { VopraAdapter, VopraInput, VopraOperation } from '../outside-adapters.js';

export const vopraHandlers = ({ vopra }: { readonly vopra: VopraAdapter }) => {
  const run =
    <Id extends VopraOperation>(operation: Id) =>
    (input: VopraInput<Id>, { signal }: Call) =>
      vopra.run(operation, input, signal);
  return serve(family, {
    'vopra.cli.help': run('vopra.cli.help'),
    'vopra.cli.run': run('vopra.cli.run'),
    'vopra.cli.output': run('vopra.cli.output'),
    'vopra.auth.status': run('vopra.auth.status'),
    'vopra.auth.login': run('vopra.auth.login'),
    'vopra.auth.logout': run('vopra.auth.logout'),
  });
};
