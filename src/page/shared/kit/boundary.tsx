import { Component, type ReactNode } from 'react';
import { t } from '../language/translate.js';
import { Button } from './button.js';
import { Notice } from './notice.js';

interface Props {
  children: ReactNode;
  /** What is shown in place of a part that fails, rather than the failure. */
  instead?: ReactNode;
}

/**
 * A view that fails takes nothing down but itself. Only a fresh page can try it again: its file may have been replaced
 * by a new version of the application, which the old page never finds. Drafts are there again afterwards.
 */
export class Boundary extends Component<Props, { error?: Error }> {
  override state: { error?: Error } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override render() {
    const { error } = this.state;
    const { children, instead } = this.props;
    if (!error) return children;
    if (instead !== undefined) return instead;
    return (
      <div className="p-6">
        <Notice tone="bad" actions={<Button onClick={() => location.reload()}>{t('Retry')}</Button>}>
          {t('This view could not be shown.')} {error.message}
        </Notice>
      </div>
    );
  }
}
