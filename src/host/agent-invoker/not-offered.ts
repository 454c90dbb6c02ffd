import type { OperationId } from '../../contracts/catalogue.js';
import type { OfferedId } from '../../contracts/families.js';
import type { Barred } from '../../contracts/operation.js';

/**
 * What agents are told of operations that the application does not offer yet. The compiler asks to take an entry away when
 * its operation gets a contract, which says the same.
 */
export const notOffered: { readonly [Id in OperationId]?: Barred } = {
  'agents.improvements.trial': {
    refuse: 'The user starts target trials; applying an improvement does not authorize replaying external actions.',
  },
  'agents.improvements.prepare': { refuse: 'Prepare reviewed improvements from the application or Create agent.' },
} satisfies { readonly [Id in Exclude<OperationId, OfferedId>]?: Barred };
