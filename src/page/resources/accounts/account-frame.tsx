import { Plus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { Notice } from '../../shared/kit/notice.js';
import { Section } from '../../shared/kit/section.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { t } from '../../shared/language/translate.js';
import type { Account } from './use-account.js';

interface Props {
  account: Account;
  title: string;
  hint: string;
  /** Opens the form of a new account. */
  add: string;
  /** Mounted once the account is read. */
  children: ReactNode;
}

/** Around the form of one account: what stands above it, and below it how the last action went. */
export function AccountFrame({ account, title, hint, add, children }: Props) {
  const { isNew, isRead, error, notice, retry } = account;
  const [isOpen, setOpen] = useState(!isNew);
  const opener = (
    <Button icon={Plus} look="line" size="md" onClick={() => setOpen(true)}>
      {add}
    </Button>
  );
  const leave = isNew && <Button onClick={() => setOpen(false)}>{t('Cancel')}</Button>;
  return (
    <Section title={title} hint={hint} actions={isOpen ? leave : opener}>
      {isOpen && (
        <div ref={isNew ? begin : undefined} className="grid max-w-180 gap-4 **:scroll-mb-20">
          {isRead && children}
          {!isRead && !error && <Skeleton label={t('Loading account…')} rows={4} />}
          {(notice || error) && (
            <div className={classes('sticky bottom-0 z-10 -my-2 grid gap-2 py-2', isNew ? 'bg-fill' : 'bg-raised')}>
              {notice && <Notice tone="info">{t(notice)}</Notice>}
              {error && (
                <Notice tone="bad" actions={!isRead && <Button onClick={retry}>{t('Retry')}</Button>}>
                  {t(error)}
                </Notice>
              )}
            </div>
          )}
        </div>
      )}
    </Section>
  );
}

/** The button that has opened the form is gone. With its title at the top, most of the form is in view. */
function begin(form: HTMLElement | null) {
  form?.closest('section')?.scrollIntoView();
  form?.querySelector<HTMLElement>('button, input')?.focus({ preventScroll: true });
}
