import { Button } from '../shared/kit/button.js';
import { Dialog } from '../shared/kit/dialog.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';

interface Props {
  /** Of the dialog that could not be shown. In English. */
  title: string;
  error: Error;
  onClose: () => void;
}

/** Says in a dialog that another one could not be shown: from above a dialog, nothing else can be reached. */
export const FailedDialog = ({ title, error, onClose }: Props) => (
  <Dialog title={t(title)} width="confirm" onClose={onClose}>
    <Notice tone="bad" actions={<Button onClick={() => location.reload()}>{t('Retry')}</Button>}>
      {t('This view could not be shown.')} {error.message}
    </Notice>
  </Dialog>
);
