import { Component, type ReactNode } from 'react';
import { t } from '../language/translate.js';
import { Button } from './button.js';
import { Notice } from './notice.js';

interface Props {
  children: ReactNode;
}

/** A view that fails takes nothing down but itself, and can be tried again. */
export class Boundary extends Component<Props, { error?: Error | undefined }> {
  override state: { error?: Error | undefined } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override render() {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <div className="p-6">
        <Notice tone="bad" actions={<Button onClick={() => this.setState({ error: undefined })}>{t('Retry')}</Button>}>
          {t('This view could not be shown.')} {error.message}
        </Notice>
      </div>
    );
  }
}
