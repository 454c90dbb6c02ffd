import { Component, type ReactNode, Suspense } from 'react';
import { t } from '../shared/language/translate.js';
import { lazily } from '../shared/screen.js';

const FailedDialog = lazily(async () => (await import('./failed-dialog.js')).FailedDialog);

interface Props {
  /** In English. */
  title: string;
  onClose: () => void;
  /** A dialog that may have to be loaded. */
  children: ReactNode;
}

/** A dialog that loads and fails by itself, while those below it stay as they are. */
export class DialogLayer extends Component<Props, { error?: Error }> {
  override state: { error?: Error } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override render() {
    const { title, onClose, children } = this.props;
    const { error } = this.state;
    return (
      <Suspense fallback={<Loading />}>
        {error ? <FailedDialog title={title} error={error} onClose={onClose} /> : children}
      </Suspense>
    );
  }
}

/** No dialog yet: the focus stays with the opener, to which the one to come returns it. */
const Loading = () => (
  <p role="status" className="fixed inset-0 z-50 grid animate-late place-items-center bg-scrim">
    <span className="rounded-lg bg-raised px-4 py-2 shadow-float">{t('Loading…')}</span>
  </p>
);
