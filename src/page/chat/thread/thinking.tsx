import { t } from '../../shared/language/translate.js';
import { SideDisclosure } from './side-disclosure.js';

interface Props {
  text: string | undefined;
  truncated: boolean | undefined;
}

export function Thinking({ text, truncated }: Props) {
  if (!text?.trim()) return null;
  return (
    <SideDisclosure title={t('Model thinking')}>
      <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
      {truncated && <p className="text-xs text-ink-3">{t('Thinking content truncated')}</p>}
    </SideDisclosure>
  );
}
