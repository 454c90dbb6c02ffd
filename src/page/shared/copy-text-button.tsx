import { Copy } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from './kit/icon-button.js';
import { t } from './language/translate.js';

interface Props {
  text: string;
  /** What it copies. */
  label: string;
}

/** Copies a text, and says beside the button what became of it. */
export function CopyTextButton({ text, label }: Props) {
  const [outcome, setOutcome] = useState('');
  const copy = async () => {
    const wasCopied = await navigator.clipboard.writeText(text).then(
      () => true,
      () => false,
    );
    setOutcome(wasCopied ? t('Copied') : t('Copy failed'));
  };
  return (
    <span className="inline-flex items-center gap-1">
      <IconButton icon={Copy} label={label} onClick={() => void copy()} />
      <span role="status" className="text-xs text-ink-3">
        {outcome}
      </span>
    </span>
  );
}
