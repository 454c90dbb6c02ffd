import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { Fact, Facts } from '../../shared/kit/facts.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';

interface Props {
  agent: AgentRecordSchema;
  row: AgentDirectoryRow;
}

/** The saved record, in its own words. */
export const SavedFacts = ({ agent, row }: Props) => (
  <Card title={t('Task and execution')}>
    <Facts>
      <Fact name={t('Ontology access')}>{agent.ontologyAccess}</Fact>
      <Fact name={t('Inputs')}>{['output/ (all output folders, default)', ...agent.inputs].join('\n')}</Fact>
      <Fact name={t('Default output folder')}>agents/{agent.id}/ (shared; other Agents can access)</Fact>
      <Fact name={t('Current session')}>{row.sessionId ?? 'None'}</Fact>
      <Fact name={t('Agent ID')}>{agent.id}</Fact>
      <Fact name={t('Directory')}>{agent.directory}</Fact>
      <Fact name={t('Revision')}>{agent.revision}</Fact>
      <Fact name={t('Definition version')}>{agent.definitionVersion ?? 'User definition'}</Fact>
      <Fact name={t('Created')}>{agent.createdAt}</Fact>
      <Fact name={t('Updated')}>{agent.updatedAt}</Fact>
    </Facts>
  </Card>
);
