import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { type AgentIconId, agentIconCatalog } from '../../../contracts/agents/icons.js';
import type { AgentGroupSchema } from '../../../contracts/agents/organization.js';
import { catalogIcon } from '../../shared/avatar/catalog-icon.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Toggle, ToggleGroup } from '../../shared/kit/toggle-group.js';
import { t } from '../../shared/language/translate.js';
import type { Library } from './library.js';
import { OrganizingForm } from './organizing-form.js';
import { useIconSuggestion } from './use-icon-suggestion.js';
import { FOLDER } from './views.js';

interface Props {
  api: Bridge;
  library: Library;
  /** Of the groups, when the dialog opened. */
  revision: number;
  /** Undefined for a new one. */
  group: AgentGroupSchema | undefined;
}

export function GroupDialog({ api, library, revision, group }: Props) {
  const [name, setName] = useState(group?.name ?? '');
  const [icon, setIcon] = useState(group?.icon ?? null);
  const suggestion = useIconSuggestion(api, setIcon);
  const isNameless = !name.trim();
  const save = () =>
    library.saveGroup(
      revision,
      group ? { action: 'rename', groupId: group.id, name, icon } : { action: 'create', name, icon },
    );
  return (
    <OrganizingForm
      library={library}
      title={group ? t('Edit group') : t('New group')}
      description={t('Save directly without starting a conversation.')}
      isUnfinished={isNameless || suggestion.isSuggesting}
      onSave={save}
    >
      <Field label={t('Name')}>
        <TextField
          required
          maxLength={60}
          value={name}
          onChange={({ target }) => {
            setName(target.value);
            suggestion.cancel();
          }}
        />
      </Field>
      <div className="grid gap-2">
        <span className="font-medium">{t('Group icon')}</span>
        <div ref={showChosen} className="relative max-h-44 overflow-y-auto rounded-md border border-line p-1">
          <ToggleGroup<AgentIconId>
            label={t('Group icon')}
            value={icon ?? FOLDER}
            onChange={(chosen) => {
              setIcon(chosen);
              suggestion.cancel();
            }}
            className="grid grid-cols-6 justify-items-center gap-1"
          >
            {agentIconCatalog.map(({ id, description }) => (
              <Toggle key={id} value={id} label={description}>
                {catalogIcon(id)}
              </Toggle>
            ))}
          </ToggleGroup>
        </div>
        <Button
          icon={Sparkles}
          look="line"
          disabled={isNameless}
          busy={suggestion.isSuggesting}
          onClick={() => void suggestion.suggest(name)}
          className="justify-self-start"
        >
          {suggestion.isSuggesting ? t('Choosing icon…') : t('Let Kivo choose')}
        </Button>
        <p className="text-xs text-pretty text-ink-3">
          {t('Only the group name is sent to Kivo. Save to apply the icon.')}
        </p>
        {suggestion.error && (
          <p role="alert" className="text-pretty wrap-anywhere text-bad-ink">
            {suggestion.error}
          </p>
        )}
      </div>
    </OrganizingForm>
  );
}

/** The icons do not all fit. What is around them stays as it is: the name above has the focus. */
const showChosen = (icons: HTMLElement | null) => {
  const chosen = icons?.querySelector<HTMLElement>('[aria-pressed=true]');
  if (icons && chosen) icons.scrollTop = chosen.offsetTop + chosen.offsetHeight - icons.clientHeight;
};
