import { APPLICATION_CONNECTION_NOTICE, connectionAccess } from '../../contracts/connections/access.js';
import { serve } from '../../contracts/serve.js';
import { type Accounts, summaryOf } from '../accounts/accounts.js';
import { connectionAccessState } from '../consent/access-state.js';
import { type Transports, transportOf } from '../transports.js';
import { refusingInWords } from './answers.js';

export const accessHandlers = ({
  connections,
  transports,
}: {
  readonly connections: Accounts;
  readonly transports: Transports;
}) =>
  refusingInWords(
    serve(connectionAccess, {
      async 'connections.access.status'({ id, capabilities }) {
        const { revision, applicationGrant } = connections.get(id);
        return {
          id,
          revision,
          notice: APPLICATION_CONNECTION_NOTICE,
          active: connections.applicationBindings().some(({ connectionId }) => connectionId === id),
          grant: applicationGrant ?? null,
          ...connectionAccessState(connections, id, capabilities),
        };
      },
      'connections.access.approve': async ({ id, expectedRevision, capabilities }) =>
        summaryOf(await connections.approveApplication(id, expectedRevision, capabilities)),
      async 'connections.access.revoke'({ id, expectedRevision }) {
        const account = await connections.revokeApplication(id, expectedRevision);
        transportOf(transports, account.connectorId).release?.(id);
        return summaryOf(account);
      },
    }),
  );
