import { Globe, X } from 'lucide-react';
import { useId } from 'react';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { ask, type Bridge } from '../shared/bridge.js';
import { IconButton } from '../shared/kit/icon-button.js';
import { Notice } from '../shared/kit/notice.js';
import { Select } from '../shared/kit/select.js';
import { setUiLanguage, type UiLanguage, useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { useAct } from '../shared/use-act.js';

/** Saves at once. The select follows the settings, so it moves when the host tells of the change. */
export function LanguageSettings({ api, settings }: { api: Bridge; settings: SettingsSchema }) {
  useUiLocale();
  const id = useId();
  const { busy, error, act, clear } = useAct();

  const choose = (language: UiLanguage) =>
    act(
      'saving',
      async () => {
        const { uiLanguage } = await ask(api, 'settings.update', { uiLanguage: language });
        await setUiLanguage(uiLanguage);
      },
      t('Could not save language. Please retry.'),
    );

  return (
    <div className="relative mr-4 ml-2">
      <label htmlFor={id} className="sr-only">
        {t('Interface language')}
      </label>
      <Select
        id={id}
        label="Language / 語言"
        look="bar"
        icon={Globe}
        value={settings.uiLanguage ?? 'system'}
        onChange={choose}
        busy={busy}
        choices={[
          { value: 'system', label: t('System language') },
          { value: 'en', label: 'English' },
          { value: 'zh-TW', label: '繁體中文' },
        ]}
      />
      {busy && (
        <p
          role="status"
          className="absolute top-full left-0 z-30 mt-2 animate-late rounded-md bg-raised px-3 py-1.5 shadow-float"
        >
          {t('Saving…')}
        </p>
      )}
      {error && (
        <div className="absolute top-full left-0 z-30 mt-1 w-80 rounded-md bg-raised shadow-float">
          <Notice tone="bad" actions={<IconButton icon={X} label={t('Close')} onClick={clear} />}>
            {error}
          </Notice>
        </div>
      )}
    </div>
  );
}
