import { BookOpen, Plug, Wrench } from 'lucide-react';
import type { Bridge } from '../shared/bridge.js';
import { ChoiceCard } from '../shared/kit/choice-cards.js';
import { PageFrame } from '../shared/kit/page-frame.js';
import { ToggleGroup } from '../shared/kit/toggle-group.js';
import { useUiLocale } from '../shared/language/locale.js';
import { phrase, t } from '../shared/language/translate.js';
import type { ResourcesSection } from '../shared/places.js';
import { BuiltInTools } from './built-in-tools.js';
import { ConnectionsSettings } from './connections/connections-settings.js';
import { PiPlugins } from './plugins/pi-plugins.js';
import { SkillLibrary } from './skills/skill-library.js';

interface Props {
  api: Bridge;
  section: ResourcesSection;
  onSection: (section: ResourcesSection) => void;
}

/** All that agents can be given. */
export function GlobalResources({ api, section, onSection }: Props) {
  useUiLocale();
  return (
    <div className="w-full max-w-295 pb-12">
      <PageFrame
        heading={t('Global resources')}
        description={t(
          'Manage resources here, then enable them in Agent Settings. Adding a resource does not enable it for every Agent.',
        )}
      >
        <ToggleGroup
          label={t('Resource type')}
          value={section}
          onChange={onSection}
          hasStops
          className="grid grid-cols-3 gap-2 max-[720px]:grid-cols-1"
        >
          {sections.map(({ value, title, description, icon }) => (
            <ChoiceCard key={value} value={value} icon={icon} title={t(title)} hint={t(description)} />
          ))}
        </ToggleGroup>
        <SectionContent api={api} section={section} />
      </PageFrame>
    </div>
  );
}

const sections = [
  {
    value: 'skills',
    title: phrase('Skills'),
    description: phrase('Reusable instructions for how Agents work.'),
    icon: BookOpen,
  },
  {
    value: 'tools',
    title: phrase('Tools'),
    description: phrase('Actions Agents can perform, including Pi packages.'),
    icon: Wrench,
  },
  {
    value: 'connections',
    title: phrase('Connections'),
    description: phrase('Accounts and services Agents can access.'),
    icon: Plug,
  },
] as const;

function SectionContent({ api, section }: Omit<Props, 'onSection'>) {
  switch (section) {
    case 'skills':
      return <SkillLibrary api={api} />;
    case 'tools':
      return (
        <>
          <BuiltInTools />
          <PiPlugins api={api} />
        </>
      );
    default:
      return <ConnectionsSettings api={api} />;
  }
}
