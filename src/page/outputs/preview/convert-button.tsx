import { FileOutput } from 'lucide-react';
import { useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { OutputReportDialog } from '../conversion/output-report-dialog.js';

interface Props {
  api: Bridge;
  path: string;
  /** There may be a new file. */
  onClosed: () => void;
}

export function ConvertButton({ api, path, onClosed }: Props) {
  const [isOpen, setOpen] = useState(false);
  const close = () => {
    setOpen(false);
    onClosed();
  };
  return (
    <>
      <Button icon={FileOutput} onClick={() => setOpen(true)}>
        {t('Convert to report')}
      </Button>
      {isOpen && <OutputReportDialog api={api} path={path} onClose={close} />}
    </>
  );
}
