import { Cloud } from 'lucide-react';
import type { ReactNode } from 'react';
import { Badge } from '../../shared/kit/badge.js';
import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { AccountRow } from '../shared/account-row.js';
import { accessOf, cardNote } from './google-account-state.js';
import { serviceNames } from './google-services.js';

interface Props {
  title: string;
  label: string;
  email?: string | undefined;
  signedIn: boolean;
  paused: boolean;
  /** This computer has the file by which Google knows the application. */
  hasClient: boolean;
  /** Nothing while it could not be read. */
  access?: Data<'connections.access.status'> | undefined;
  actions: ReactNode;
}

/** An account in the list of all: who it is, and what the assistants can use of it now. */
export function GoogleAccountCard({ title, label, email, signedIn, paused, hasClient, access, actions }: Props) {
  const note = cardNote({ label, email, signedIn });
  const { word, services } = accessOf(paused, access);
  const names: Readonly<Record<string, string>> = serviceNames;
  return (
    <AccountRow name={`Saved connection ${title}`} icon={Cloud} title={title} actions={actions}>
      {note && <p>{t(note)}</p>}
      <dl className="flex flex-wrap items-center gap-x-4 gap-y-1">
        <Term name={t('Sign-in')}>{signedIn ? t('Signed in') : t('Sign-in required')}</Term>
        <Term name={t('Application access')}>{t(word)}</Term>
        <Term name={t('Allowed services')}>
          {services.length > 0
            ? services.map((service) => <Badge key={service}>{names[service] ?? service}</Badge>)
            : t('No services currently allowed')}
        </Term>
      </dl>
      {!hasClient && (
        <p>
          {t(
            'To use it, save the file of your Google OAuth client as google-client.json in the data folder, then restart the application.',
          )}
        </p>
      )}
    </AccountRow>
  );
}

const Term = ({ name, children }: { name: string; children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-1">
    <dt>{name}: </dt>
    <dd className="flex flex-wrap gap-1 text-ink-2">{children}</dd>
  </div>
);
