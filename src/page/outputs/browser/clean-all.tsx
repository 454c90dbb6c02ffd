import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Confirm } from '../../shared/kit/confirm.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { Acts } from '../../shared/use-act.js';
import { useFact } from '../../shared/workspace.js';
import { groupName } from './group-name.js';
import type { OutputView } from './output-view.js';
import type { Group } from './read-listing.js';

interface Props {
  api: Bridge;
  view: OutputView;
  acts: Acts<string>;
}

/** As the host has counted them: it deletes these files or none. */
interface Plan {
  agentId: Group;
  count: number;
  token: string;
}

/** Deletes all files of a group, in two steps. */
export function CleanAll({ api, view, acts: { busy, act } }: Props) {
  const agents = useFact((state) => state.agents);
  const isComplete = useStore(view, (state) => state.isComplete);
  const [plan, setPlan] = useState<Plan>();
  const prepare = () =>
    act(
      'inspecting',
      async () => {
        const { group: agentId = null } = view.state;
        const { count, token } = await ask(api, 'output.clean', { agentId, confirm: false });
        if (count === 0) return t('No outputs to clean.');
        setPlan({ agentId, count, token });
        return undefined;
      },
      t('Could not inspect outputs.'),
    );
  const clean = async ({ agentId, token }: Plan) => {
    await ask(api, 'output.clean', { agentId, token, confirm: true }).catch(otherwise(t('Could not clean outputs.')));
    view.leave('');
  };
  return (
    <>
      <Button icon={Trash2} disabled={!isComplete} busy={busy} onClick={() => void prepare()} look="risky">
        {t('Clean All')}
      </Button>
      {plan && (
        <Confirm
          title={t('Clean all outputs?')}
          act={t('Clean All')}
          acting={t('Cleaning…')}
          onConfirm={() => clean(plan)}
          onClose={() => setPlan(undefined)}
        >
          {t(
            'Remove {v0} files from {v1}, including all folders and files hidden by filters. Shared files will also disappear from other Agent views. Backups are retained.',
            { v0: plan.count, v1: groupName(agents, plan.agentId) },
          )}
        </Confirm>
      )}
    </>
  );
}
