/*
 * Lets a person choose one of three access levels to the shared ontology and keeps the choice as a
 * draft until the settings are saved. The draft drives the card's title, the select and the
 * warnings at once, so they show what is chosen, not what is stored. SettingDraft gets a request
 * that yields a change only when the draft differs from the saved level. Below that, the contents
 * of the ontology are read again for each revision of the agent.
 */
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { OntologyAccessSchema } from '../../../contracts/agents/agent-configuration.js';
import type { Bridge } from '../../shared/bridge.js';
import { Field } from '../../shared/kit/field.js';
import { Notice } from '../../shared/kit/notice.js';
import { Select } from '../../shared/kit/select.js';
import { phrase, t } from '../../shared/language/translate.js';
import { SettingDraft } from '../../shared/settings/setting-draft.js';
import { useDraft } from '../../shared/settings/use-draft.js';
import { agentChange } from './agent-change.js';
import { FoldedCard } from './folded-card.js';
import { OntologyContents } from './ontology-contents.js';

/**
 * The Record type demands an entry for each level of the schema, so a new level does not compile
 * until it has its texts. The order of the choices is listed separately in the select, and a new
 * level has to be added there too. The short name goes into the card's title, the label into the
 * select.
 */
const levels: Readonly<Record<OntologyAccessSchema, { name: string; label: string }>> = {
  read: {
    name: phrase('read-only'),
    label: phrase('Read-only (default) — resolve aliases, traverse graph, search and pre-inject context'),
  },
  'read-write': {
    name: phrase('read-write'),
    label: phrase('Read & write — curate entities, relations, observations and register custom schemas'),
  },
  none: {
    name: phrase('disabled'),
    label: phrase('Disabled — no ontology tools or pre-execution context injection'),
  },
};

/** What the agent may do with the knowledge that all agents share. */
export function AgentOntology({ api, agent }: { api: Bridge; agent: AgentRecordSchema }) {
  // Starts from the saved level. Going back to that level by hand makes the request below
  // undefined again, so there is nothing to send.
  const [access, setAccess] = useDraft(agent.ontologyAccess);
  return (
    <>
      <SettingDraft
        value={access}
        request={() => (access === agent.ontologyAccess ? undefined : agentChange(agent, { ontologyAccess: access }))}
      />
      <FoldedCard
        label={t('Workspace ontology')}
        title={t('Workspace ontology — {access}', { access: t(levels[access].name) })}
      >
        <p className="text-pretty text-ink-2">
          {t(
            'Control how this Agent accesses the shared workspace Ontology graph (devices, network topology, MES/ERP flows, and cross-conversation Knowledge Base).',
          )}
        </p>
        <Field label={t('Ontology access bundle')}>
          <Select
            value={access}
            onChange={setAccess}
            choices={(['read', 'read-write', 'none'] as const).map((value) => ({
              value,
              label: t(levels[value].label),
            }))}
          />
        </Field>
        {agent.id === 'knowledge-curator' && access !== 'read-write' && (
          <Notice tone="warn">
            {t('Knowledge curation requires read and write access. Curation is unavailable with this selection.')}
          </Notice>
        )}
        {access === 'none' && (
          <Notice tone="warn">
            {t('Ontology tools and automatic knowledge context are unavailable with this selection.')}
          </Notice>
        )}
        <OntologyContents api={api} revision={agent.revision} />
      </FoldedCard>
    </>
  );
}
