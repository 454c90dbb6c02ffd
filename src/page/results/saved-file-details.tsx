import { shownPath } from '../../contracts/file-name.js';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { Button } from '../shared/kit/button.js';
import { Disclosure } from '../shared/kit/disclosure.js';
import { getUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { localTime } from '../shared/local-time.js';

interface Props {
  receipt: OutputWriteResultSchema;
  onOpen: (() => void) | undefined;
}

export function SavedFileDetails({ receipt, onOpen }: Props) {
  const { path, bytes, writtenAt, revision, sha256 } = receipt;
  const locale = getUiLocale();
  return (
    <Disclosure title={t('Saved file details')}>
      <div className="grid justify-items-start gap-1 text-xs wrap-anywhere text-ink-2 tabular-nums">
        <p>{shownPath(path)}</p>
        <p>
          {bytes.toLocaleString(locale)} {t('bytes ·')} {localTime(writtenAt)}
        </p>
        <p>
          {t('Revision:')} {revision} {t('· SHA-256:')} {sha256}
        </p>
        {onOpen && (
          <Button look="line" onClick={onOpen}>
            {t('Open saved file')}
          </Button>
        )}
      </div>
    </Disclosure>
  );
}
