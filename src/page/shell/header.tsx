import { LockKeyhole } from 'lucide-react';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { BrandMark } from '../shared/brand.js';
import type { Bridge } from '../shared/bridge.js';
import { Button } from '../shared/kit/button.js';
import { TabList, Tab as TabTrigger } from '../shared/kit/tabs.js';
import { t } from '../shared/language/translate.js';
import type { Tab } from '../shared/screen.js';
import { LanguageSettings } from './language-settings.js';

interface Props {
  api: Bridge;
  settings: SettingsSchema;
  tabs: readonly Tab[];
}

export function Header({ api, settings, tabs }: Props) {
  return (
    <header className="flex h-11 items-center gap-1 border-b border-line bg-canvas px-4 max-[520px]:px-2">
      <BrandMark name={settings.brandName} />
      <LanguageSettings api={api} settings={settings} />
      <TabList label={t('Main navigation')}>
        {tabs.map(({ id, label }) => (
          <TabTrigger key={id} value={id}>
            {t(label)}
          </TabTrigger>
        ))}
      </TabList>
      <Button
        icon={LockKeyhole}
        title={t('Application password')}
        className="ml-auto"
        onClick={() => void api.invoke('desktop.security', {})}
      >
        <span className="bar-label">{t('Application password')}</span>
      </Button>
      <span title={settings.workspaceName} className="max-w-40 min-w-0 truncate pl-1 text-ink-2 max-[720px]:sr-only">
        {settings.workspaceName}
      </span>
    </header>
  );
}
