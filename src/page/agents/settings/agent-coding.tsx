import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { canEditAgentField } from '../../../contracts/agents/editable-fields.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';
import { SettingDraft } from '../../shared/settings/setting-draft.js';
import { useDraft } from '../../shared/settings/use-draft.js';
import { agentChange } from './agent-change.js';
import { type CodingDraft, codingDraft, codingLabels, codingOf } from './coding-draft.js';
import { FoldedCard } from './folded-card.js';

interface Props {
  agent: AgentRecordSchema;
}

/** A project of the user's own in which the agent works. */
export const AgentCoding = ({ agent }: Props) =>
  canEditAgentField(agent, 'coding') ? <CodingEditor agent={agent} /> : <CodingState agent={agent} />;

const CodingState = ({ agent }: Props) => (
  <Card title={t('Local project development (Pi)')}>
    <div className="grid gap-1 text-pretty">
      <p>{agent.coding ? t('Enabled') : t('Disabled')}</p>
      <p className="text-ink-2">{t('Managed by the system Agent. This setting is read-only.')}</p>
      <p className="text-ink-2">
        {t(
          'Create a separate user Agent for local project development. This mode uses project tools and does not provide managed account access.',
        )}
      </p>
    </div>
  </Card>
);

function CodingEditor({ agent }: Props) {
  const [draft, setDraft] = useDraft(codingDraft(agent));
  const change = (part: Partial<CodingDraft>) => setDraft({ ...draft, ...part });
  const request = () => {
    const coding = codingOf(draft);
    const isSaved = JSON.stringify(coding) === JSON.stringify(agent.coding ?? null);
    return isSaved ? undefined : agentChange(agent, { coding });
  };
  return (
    <>
      <SettingDraft value={draft} request={request} />
      <FoldedCard
        label={t('Local project development (Pi)')}
        title={
          draft.enabled ? t('Local project development (Pi) — enabled') : t('Local project development (Pi) — optional')
        }
      >
        <p className="text-pretty text-ink-2">
          {t(
            "Work on a trusted project with Pi file tools, Bash, skills, codemode, MCP and extensions. Local code runs with your desktop account's access. Use a separate Agent for managed account data.",
          )}
        </p>
        <Checkbox checked={draft.enabled} onChange={(enabled) => change({ enabled })}>
          {t('Enable local project development')}
        </Checkbox>
        {draft.enabled && <CodingFields draft={draft} onChange={change} />}
      </FoldedCard>
    </>
  );
}

interface FieldsProps {
  draft: CodingDraft;
  onChange: (part: Partial<CodingDraft>) => void;
}

const CodingFields = ({ draft, onChange }: FieldsProps) => (
  <>
    <Field
      name="projectDirectory"
      label={t(codingLabels.projectDirectory)}
      hint={t(
        'Project AGENTS.md, .pi skills, extensions and MCP configuration are loaded. Global ~/.pi settings are not imported.',
      )}
    >
      <TextField
        spellCheck={false}
        placeholder={t('Absolute project folder')}
        value={draft.projectDirectory}
        onChange={({ target }) => onChange({ projectDirectory: target.value })}
      />
    </Field>
    <Field name="packages" label={t(codingLabels.packages)}>
      <TextArea
        rows={2}
        spellCheck={false}
        placeholder={t('npm:package@version, git:repository, or local path')}
        value={draft.packages}
        onChange={({ target }) => onChange({ packages: target.value })}
      />
    </Field>
    <Field name="skills" label={t(codingLabels.skills)}>
      <TextArea
        rows={2}
        spellCheck={false}
        placeholder={t('One skill file or directory per line')}
        value={draft.skills}
        onChange={({ target }) => onChange({ skills: target.value })}
      />
    </Field>
    <Field name="extensions" label={t(codingLabels.extensions)}>
      <TextArea
        rows={2}
        spellCheck={false}
        placeholder={t('One trusted extension file per line')}
        value={draft.extensions}
        onChange={({ target }) => onChange({ extensions: target.value })}
      />
    </Field>
    <p className="text-xs text-pretty text-ink-3">
      {t(
        "Packages install on the next run. Remove a source to stop loading it; cached files remain. Configure MCP servers in the project's .pi/mcp.json. Extensions requiring Pi's terminal UI need that interface.",
      )}
    </p>
  </>
);
