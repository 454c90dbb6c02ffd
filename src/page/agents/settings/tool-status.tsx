import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { ToolsStatusSchema } from '../../../contracts/executions/tools.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';

interface Props {
  agent: AgentRecordSchema;
  status: ToolsStatusSchema;
}

export const ToolStatus = ({ agent, status }: Props) => (
  <Card title={t('Runtime tool status')}>
    <div className="grid gap-1 text-pretty wrap-anywhere text-ink-2">
      <p>{[...status.basic, ...status.application].join(', ')}</p>
      <p>
        {t('Bash:')} {bashStatus(agent, status)}
      </p>
    </div>
  </Card>
);

function bashStatus({ coding, bash }: AgentRecordSchema, { bash: { available, reason } }: ToolsStatusSchema): string {
  if (coding) return t('Enabled (native Pi)');
  if (!bash) return t('Disabled');
  return available ? t('Enabled') : t('Enabled, unavailable on this computer. {v0}', { v0: reason ?? '' }).trim();
}
