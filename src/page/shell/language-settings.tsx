import { Globe, X } from 'lucide-react';
import { useId, useState } from 'react';
import { flushSync } from 'react-dom';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import type { Bridge } from '../shared/bridge.js';
import { IconButton } from '../shared/kit/icon-button.js';
import { Notice } from '../shared/kit/notice.js';
import { Select } from '../shared/kit/select.js';
import { setUiLanguage, type UiLanguage, useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';

/** Saves at once. The select follows the settings, so it moves when the host tells of the change. */
export function LanguageSettings({ api, settings }: { api: Bridge; settings: SettingsSchema }) {
  useUiLocale();
  const id = useId();
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState('');

  const choose = async (uiLanguage: UiLanguage) => {
    setSaving(true);
    setError('');
    try {
      const answer = await api.invoke('settings.update', { uiLanguage });
      if (answer.ok) setUiLanguage(answer.data.uiLanguage);
      else setError(answer.error.message);
    } catch (failure) {
      setError((failure as Error).message || t('Could not save language. Please retry.'));
    }
    flushSync(() => setSaving(false));
    // The select lost the focus while it was disabled; the keyboard goes on from there.
    if (document.activeElement === document.body) document.getElementById(id)?.focus();
  };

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
        disabled={saving}
        choices={[
          { value: 'system', label: t('System language') },
          { value: 'en', label: 'English' },
          { value: 'zh-TW', label: '繁體中文' },
        ]}
      />
      {saving && (
        <p
          role="status"
          className="absolute top-full left-0 z-30 mt-2 animate-late rounded-md bg-raised px-3 py-1.5 shadow-float"
        >
          {t('Saving…')}
        </p>
      )}
      {error && (
        <div className="absolute top-full left-0 z-30 mt-1 w-80 rounded-md bg-raised shadow-float">
          <Notice tone="bad" actions={<IconButton icon={X} label={t('Close')} onClick={() => setError('')} />}>
            {error}
          </Notice>
        </div>
      )}
    </div>
  );
}
