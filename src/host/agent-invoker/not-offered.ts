import type { OperationId } from '../../contracts/catalogue.js';
import type { OfferedId } from '../../contracts/families.js';
import type { Barred } from '../../contracts/operation.js';

const everyone = true;
const mail = {
  refuse: 'Use the mail connection form or user CLI for credentials, tests and reviewed sending.',
  everyone,
} as const;
const transfer = { refuse: 'Use the user UI or CLI for Agent transfer.' };
const runtime = {
  refuse: 'Manage Pi runtime updates through Configuration or the user CLI.',
  everyone,
} as const;
const access = {
  refuse: 'Only the user can confirm or revoke app access in the Connect card or CLI.',
  everyone,
} as const;
const accounts = {
  refuse:
    'Use connections.connect to reuse the application account. Only the user can explicitly add another account or remove an unused entry through connector management or CLI.',
  everyone,
  after: 'size',
} as const;
/**
 * What agents are told of operations that the application does not offer yet. The compiler asks to take an entry away when
 * its operation gets a contract, which says the same.
 */
export const notOffered: { readonly [Id in OperationId]?: Barred } = {
  'pi.runtime.check': runtime,
  'pi.runtime.install': runtime,
  'pi.runtime.restore': runtime,
  'mail.credentials.save': mail,
  'mail.test': mail,
  'mail.drafts': mail,
  'mail.send': mail,
  'agents.export': transfer,
  'agents.import': transfer,
  'agents.import.preview': transfer,
  'connections.credential.save': {
    refuse: 'Enter credentials only in the secure connection form or user CLI stdin; never in chat.',
    everyone,
  },
  'connections.changes.execute': {
    refuse: 'The user executes the exact reviewed change from Connections or CLI.',
    everyone,
  },
  'connectors.activate': {
    refuse: 'Only the user can activate the exact reviewed connector definition in Connections or CLI.',
    everyone,
  },
  'connections.setup.update': { refuse: 'Only the user can confirm or control setup progress.', everyone },
  'database.test': { refuse: 'Test database sign-in from Connections or the user CLI.', everyone },
  'agents.improvements.trial': {
    refuse: 'The user starts target trials; applying an improvement does not authorize replaying external actions.',
  },
  'agents.improvements.prepare': { refuse: 'Prepare reviewed improvements from the application or Create agent.' },
  'agents.connections.approve': access,
  'agents.connections.revoke': access,
  'connections.access.approve': access,
  'connections.access.revoke': access,
  'connections.create': accounts,
  'connections.remove': accounts,
  'connections.removal.commit': accounts,
  'vopra.auth.login': {
    refuse:
      'Start connections.connect; enter the password in its user-only login card or voprascli stdin, never in model chat.',
    everyone,
    after: 'size',
  },
} satisfies { readonly [Id in Exclude<OperationId, OfferedId>]?: Barred };
