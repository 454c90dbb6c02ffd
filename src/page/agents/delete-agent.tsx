import type { AgentDirectoryRow } from '../shared/agent-directory.js';
import { Confirm } from '../shared/kit/confirm.js';
import { t } from '../shared/language/translate.js';
import { useWorkspace } from '../shared/workspace.js';

interface Props {
  agent: AgentDirectoryRow;
  onClose: () => void;
}

export function DeleteAgent({ agent, onClose }: Props) {
  const { actions } = useWorkspace();
  const remove = () =>
    actions.deleteAgent(agent).catch(({ message }: Error) => {
      throw new Error(
        message
          ? `${t('Deletion could not be completed. ')}${message}`
          : t('Deletion could not be completed. Inspect the agent before trying again.'),
      );
    });
  return (
    <Confirm
      title={`${t('Delete')} ${agent.name}?`}
      act={t('Delete agent')}
      acting={t('Deleting…')}
      onConfirm={remove}
      onClose={onClose}
    >
      {t(
        'This removes the agent, its working folder, sessions and schedules. Its outputs move to Removed agents. Files shared with remaining agents stay in place.',
      )}
    </Confirm>
  );
}
