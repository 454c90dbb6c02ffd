import { connectorDrafts } from '../../contracts/connections/drafts.js';
import { serve } from '../../contracts/serve.js';
import type { SettingsStore } from '../../settings/service.js';
import type { ConnectionStore } from '../accounts/connection-store.js';
import { refuseAgentsPrograms } from '../connectors/agents-programs.js';
import { definitionContract } from '../connectors/definition-contract.js';
import { ConnectorDrafts } from '../connectors/drafts.js';
import { checkedDefinition } from '../connectors/saved-definition.js';
import type { Transports } from '../transports.js';
import { AgentShare } from './agent-share.js';
import { pageOf, refusingInWords } from './answers.js';

export const draftHandlers = ({
  connectionStore,
  transports,
  store,
}: {
  readonly connectionStore: ConnectionStore;
  readonly transports: Transports;
  readonly store: Pick<SettingsStore, 'outputPlace'>;
}) => {
  const drafts = new ConnectorDrafts(connectionStore);
  const share = new AgentShare(
    (id) => drafts.drafts().some(({ definition, active }) => definition.id === id && !active),
    'Ten connectors that you have described wait for the user. Change one of them, or ask the user to review or remove them.',
  );
  return refusingInWords(
    serve(connectorDrafts, {
      'connectors.contract': async ({ section }) => definitionContract(section),
      async 'connectors.drafts'({ cursor }) {
        const { items, nextCursor } = pageOf(drafts.drafts(), { key: 'connectors.drafts', cursor });
        return { drafts: items, nextCursor };
      },
      'connectors.draft': async ({ id }) => drafts.draft(id),
      async 'connectors.save'(input, { agent }) {
        const checked = checkedDefinition(input);
        await refuseAgentsPrograms(checked, store.outputPlace());
        return share.begin(agent?.agentId, checked.definition.id, () => drafts.saveDraft(checked));
      },
      async 'connectors.validate'({ id }) {
        const { definition } = drafts.draft(id);
        if (definition.transport === 'gh-rest') return transports.github.validate();
        return { valid: true, transportAvailable: null, verification: 'structural' } as const;
      },
      async 'connectors.activate'(input) {
        const { definition } = drafts.draft(input.id);
        const checked = checkedDefinition({ definition, expectedRevision: 0 }); // it may be older than today's rules
        await refuseAgentsPrograms(checked, store.outputPlace());
        return drafts.activateDraft(input);
      },
    }),
  );
};
