import { use } from 'react';
import type { Bridge } from '../shared/bridge.js';
import { ForeignPictures } from '../shared/images/foreign-pictures.js';
import { t } from '../shared/language/translate.js';
import { Markdown } from '../shared/markdown/markdown.js';
import { usePart } from '../shared/parts.js';
import { SafeHtml } from '../shared/safe-html.js';
import type { ResultSource } from './describe-result.js';
import type { Result } from './use-result.js';

interface Props extends ResultSource {
  api: Bridge;
  result: Result;
  onFollowup: (prompt: string) => void;
}

/** Pictures of foreign addresses wait where the conversation or the file itself draws on a connected account. */
export function ResultContent(props: Props) {
  const { receipt } = props.result;
  const mustAsk = use(ForeignPictures) === 'ask' || Boolean(receipt?.attribution.connectionSources?.length);
  return (
    <ForeignPictures value={mustAsk ? 'ask' : 'load'}>
      <Content {...props} />
    </ForeignPictures>
  );
}

function Content({ api, preview, result, onFollowup }: Props) {
  const InteractiveReport = usePart('InteractiveReport');
  const { kind, text, isLoading, receipt, error } = result;
  if (!text) {
    if (error) return null;
    if (kind === 'other') return <p className="text-ink-2">{t('Open the saved file to view this format.')}</p>;
    return <p className="text-ink-2">{isLoading ? t('Loading result…') : t('This result is empty.')}</p>;
  }
  if (kind === 'html') {
    return <SafeHtml html={text} title={t('HTML report preview')} className="h-full min-h-96 w-full rounded-md" />;
  }
  if (kind === 'plain') return <pre className="font-mono text-xs wrap-anywhere whitespace-pre-wrap">{text}</pre>;
  if (kind !== 'report') return <Markdown text={text} />;
  return (
    InteractiveReport && (
      <InteractiveReport
        api={api}
        text={text}
        path={receipt?.path ?? ''}
        sha={receipt?.sha256 ?? ''}
        saved={receipt !== undefined}
        {...(preview && { viewKey: preview.id })}
        onFollowup={onFollowup}
      />
    )
  );
}
