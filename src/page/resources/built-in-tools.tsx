import { builtInTools } from '../../contracts/agents/tools.js';
import { Section } from '../shared/kit/section.js';
import { t } from '../shared/language/translate.js';

/** The tools that come with the application. Each agent's settings say which of them it has. */
export const BuiltInTools = () => (
  <Section title={t('Built-in tools')}>
    <ul className="grid grid-cols-2 gap-x-6 gap-y-3 max-[720px]:grid-cols-1">
      {builtInTools
        .filter(({ givenWith }) => givenWith !== 'permission')
        .map(({ name, description }) => (
          <li key={name}>
            <p className="font-mono text-xs font-medium">{name}</p>
            <p className="text-pretty text-ink-2">{t(description)}</p>
          </li>
        ))}
    </ul>
    <p className="text-xs text-ink-3">{t('Included with the application. Choose availability in Agent Settings.')}</p>
  </Section>
);
