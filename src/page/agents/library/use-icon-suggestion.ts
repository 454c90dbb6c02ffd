import { useRef, useState } from 'react';
import type { AgentIconId } from '../../../contracts/agents/icons.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';

/** Has an icon chosen for the name of a group. Whatever the user does meanwhile counts more: `cancel` drops the answer. */
export function useIconSuggestion(api: Bridge, onIcon: (icon: AgentIconId) => void) {
  const latest = useRef(0);
  const [isSuggesting, setSuggesting] = useState(false);
  const [error, setError] = useState('');
  const cancel = () => {
    latest.current++;
    setSuggesting(false);
    setError('');
  };
  const suggest = async (name: string) => {
    const request = ++latest.current;
    setSuggesting(true);
    setError('');
    const answer = await ask(api, 'agents.groups.suggestIcon', { name: name.trim() }).catch(
      (failure: Error) => failure,
    );
    if (request !== latest.current) return;
    setSuggesting(false);
    if (answer instanceof Error) setError(answer.message || t('Could not choose an icon.'));
    else if (answer.icon) onIcon(answer.icon);
    else if (answer.reason === 'kivo-not-configured') setError(t('Kivo is not configured. Choose an icon manually.'));
    else setError(t('Kivo could not choose an icon. Choose one manually or retry.'));
  };
  return { isSuggesting, error, suggest, cancel };
}
