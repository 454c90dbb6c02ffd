import { nameAmong } from '../../shared/avatar/agent-texts.js';
import { Field } from '../../shared/kit/field.js';
import { LongSelect } from '../../shared/kit/long-select.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { type ScreenNavigation, useScreenNavigation } from '../../shared/screen-navigation.js';
import { useAct } from '../../shared/use-act.js';
import { useFact } from '../../shared/workspace.js';

/** Leads from an allowed account to the agents that shall use it: each has it in its own settings. */
export function AgentChoice({ connectionId }: { connectionId: string }) {
  const open = useScreenNavigation()?.openAgentSettings;
  return open && <Choice connectionId={connectionId} open={open} />;
}

function Choice({
  connectionId,
  open,
}: {
  connectionId: string;
  open: NonNullable<ScreenNavigation['openAgentSettings']>;
}) {
  const agents = useFact((state) => state.agents);
  const { busy, error, act } = useAct();
  const choices = agents
    .filter(({ kind, archived }) => kind !== 'create' && !archived)
    .map((agent) => {
      const name = nameAmong(agents, agent);
      const uses = agent.allowedConnectionIds.includes(connectionId);
      return { value: agent.id, label: uses ? `${name} · ${t('uses this account')}` : name };
    });
  if (choices.length === 0) return null;
  return (
    <div className="grid w-full max-w-100 gap-2">
      <Field label={t('Which Agent shall use it?')}>
        <LongSelect
          value=""
          busy={busy}
          onChange={(agentId) =>
            agentId && act('opening', () => open(agentId, 'accounts'), t('Could not open Agent settings.'))
          }
          choices={[{ value: '', label: t('Open the settings of…') }, ...choices]}
        />
      </Field>
      {error && <Notice tone="bad">{error}</Notice>}
    </div>
  );
}
