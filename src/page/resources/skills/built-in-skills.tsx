import { BUNDLED_SKILL_IDS } from '../../../contracts/agents/resource-selection.js';
import { Section } from '../../shared/kit/section.js';
import { phrase, t } from '../../shared/language/translate.js';

const skillDescriptions = {
  'query-site-history': {
    title: phrase('Query site history'),
    description: phrase('Review saved network history and syslog evidence to investigate changes and incidents.'),
  },
  'use-torvek': {
    title: phrase('Use VOPRA'),
    description: phrase(
      'Use torvek to inspect and manage VOPRA network devices. Requires a configured VOPRA connection.',
    ),
  },
};

/** The skills that come with the application. Each agent's settings say which of them it has. */
export const BuiltInSkills = () => (
  <Section title={t('Built-in skills')}>
    <ul className="grid grid-cols-2 gap-x-6 gap-y-3 max-[720px]:grid-cols-1">
      {BUNDLED_SKILL_IDS.map((id) => (
        <li key={id}>
          <p className="font-medium">{t(skillDescriptions[id].title)}</p>
          <p className="font-mono text-xs text-ink-3">{id}</p>
          <p className="text-pretty text-ink-2">{t(skillDescriptions[id].description)}</p>
        </li>
      ))}
    </ul>
    <p className="text-xs text-ink-3">{t('Included with the application. Choose availability in Agent Settings.')}</p>
  </Section>
);
