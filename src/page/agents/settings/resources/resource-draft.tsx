import { Button } from '../../../shared/kit/button.js';
import { Notice } from '../../../shared/kit/notice.js';
import { t } from '../../../shared/language/translate.js';
import { SettingDraft } from '../../../shared/settings/setting-draft.js';
import { useAct } from '../../../shared/use-act.js';
import { resourcesChange } from './agent-resources.js';
import type { ResourceChoices } from './use-resource-choices.js';

interface Props {
  choices: ResourceChoices;
}

/** Saves the choices made beside it. Until there is something to choose from, it says why not. */
export function ResourceDraft({ choices: { agent, resources, catalog, error, refresh } }: Props) {
  const { busy, act } = useAct();
  if (catalog) return <SettingDraft value={resources} request={() => resourcesChange(agent, resources, catalog)} />;
  if (!error) {
    return (
      <p role="status" className="mt-4 animate-late">
        {t('Loading…')}
      </p>
    );
  }
  const retry = (
    <Button busy={busy} onClick={() => act('reading', async () => void (await refresh()))}>
      {t('Refresh')}
    </Button>
  );
  return (
    <div className="mt-4">
      <Notice tone="bad" actions={retry}>
        {error}
      </Notice>
    </div>
  );
}
