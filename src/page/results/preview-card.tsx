import { UiPreviewSchema } from '../../contracts/outputs/ui-preview.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';
import type { Parts } from '../shared/parts.js';
import { ResultCard } from './result-card.js';

/** What an agent shows without saving it. It may have been written by an earlier version, or by a confused model. */
export function PreviewCard({ preview, ...rest }: Parts['PreviewCard']) {
  const { data } = UiPreviewSchema.safeParse(preview);
  if (!data) return <Notice tone="bad">{t('This preview is invalid.')}</Notice>;
  return <ResultCard preview={data} {...rest} />;
}
