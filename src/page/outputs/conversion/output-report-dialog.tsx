import { ExternalLink, FolderOpen, Square } from 'lucide-react';
import { useEffect, useState } from 'react';
import { shownPath } from '../../../contracts/file-name.js';
import type { ReportFormat } from '../../../contracts/outputs/conversion.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog, DialogFooter } from '../../shared/kit/dialog.js';
import { Field, TextArea } from '../../shared/kit/field.js';
import { Select } from '../../shared/kit/select.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { ReportJob } from './report-job.js';

const formats: readonly { value: ReportFormat; label: string }[] = [
  { value: 'html', label: 'HTML' },
  { value: 'pdf', label: 'PDF' },
];

interface Props {
  api: Bridge;
  path: string;
  onClose: () => void;
}

/** Has a file made into a report, which the user can open when it is there. */
export function OutputReportDialog({ api, path, onClose }: Props) {
  useUiLocale();
  const [conversion] = useState(() => new ReportJob(api, path));
  useEffect(() => conversion.start(), [conversion]);
  const { busy, error, format, prepared, job } = useStore(conversion, (state) => state);
  const [requirements, setRequirements] = useState('');
  const isRunning = busy !== undefined || job?.status === 'running';
  const hasSucceeded = job?.status === 'succeeded';
  const isFixed = isRunning || hasSucceeded;

  return (
    <Dialog
      title={t('Convert to report')}
      description={shownPath(path)}
      onClose={isRunning ? undefined : onClose}
      footer={
        <DialogFooter error={error}>
          {hasSucceeded && (
            <>
              <Button look="line" size="md" icon={ExternalLink} onClick={() => void conversion.tell('open')}>
                {t('Open report')}
              </Button>
              <Button look="line" size="md" icon={FolderOpen} onClick={() => void conversion.tell('reveal')}>
                {t('Show in folder')}
              </Button>
            </>
          )}
          {isRunning ? (
            <Button look="line" size="md" icon={Square} busy={busy} onClick={() => void conversion.tell('cancel')}>
              {t('Stop')}
            </Button>
          ) : (
            <>
              <Button look="line" size="md" onClick={onClose}>
                {t('Close')}
              </Button>
              <Button
                look="solid"
                size="md"
                disabled={!prepared?.destination || hasSucceeded}
                onClick={() => void conversion.convert(requirements)}
              >
                {t('Start conversion')}
              </Button>
            </>
          )}
        </DialogFooter>
      }
    >
      <div className="grid gap-4">
        <Field label={t('Special requirements (optional)')}>
          <TextArea
            rows={4}
            maxLength={4_000}
            disabled={isFixed}
            value={requirements}
            onChange={({ target }) => setRequirements(target.value)}
          />
        </Field>
        <Field label={t('Output format')}>
          <Select
            value={format}
            choices={formats}
            disabled={isFixed}
            onChange={(chosen) => void conversion.prepare(chosen)}
          />
        </Field>
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <span className="font-medium">{t('Save to')}</span>
          <span className="min-w-48 flex-1 wrap-anywhere text-ink-2">{prepared?.destination ?? t('Loading…')}</span>
          <Button look="line" disabled={isFixed} onClick={() => void conversion.choosePlace()}>
            {t('Choose location')}
          </Button>
        </div>
        {job?.message && (
          <p role="status" className="text-pretty wrap-anywhere whitespace-pre-line text-ink-2">
            {t(job.message)}
          </p>
        )}
        {job?.outputPath && <p className="wrap-anywhere text-ink-2">Output: {job.outputPath}</p>}
      </div>
    </Dialog>
  );
}
