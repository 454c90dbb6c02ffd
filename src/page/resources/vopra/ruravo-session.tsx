/*
 * Shows the session as a button with a tooltip, and opens the dialog to sign in or out. The status
 * is read through useReading, turned into an entry by describeSession, and that entry feeds button
 * and dialog alike. It is read again whenever the window gets the focus, because the session can
 * change outside the page.
 */
import { Link2, type LucideIcon, ShieldAlert, Unlink } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { Tooltip } from '../../shared/kit/tooltip.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { useReading } from '../../shared/use-reading.js';
import { describeSession, type SessionEntry } from './describe-session.js';
import { SessionDialog } from './session-dialog.js';

const toneIcon: Readonly<Record<SessionEntry['tone'], LucideIcon>> = {
  unknown: Unlink,
  off: Unlink,
  attention: ShieldAlert,
  connected: Link2,
};
const toneLook: Readonly<Record<SessionEntry['tone'], string>> = {
  unknown: 'text-ink-3',
  off: 'text-ink-3',
  attention: 'text-warn-ink',
  connected: 'text-ink',
};

interface Props {
  api: Bridge;
  /** After the user has signed in or out: the account is another one now. */
  onChange?: () => unknown;
}

/** The session with the network management service: its state at a glance, and the way in and out behind it. */
export function RuravOession({ api, onChange }: Props) {
  useUiLocale();
  const [isOpen, setOpen] = useState(false);
  // Held here and not in the dialog, which is unmounted on closing: after a refusal the user finds
  // URL and account as typed.
  const [typed, setTyped] = useState({ rootUrl: '', account: '' });
  const view = useReading('session', () =>
    ask(api, 'vopra.auth.status', {}).catch(otherwise('The VOPRA session state could not be read.')),
  );
  const { data, refresh, replace } = view;
  useEffect(() => {
    // One function for both calls below, as removeEventListener needs the very one that was added.
    const read = () => void refresh();
    window.addEventListener('focus', read);
    return () => window.removeEventListener('focus', read);
  }, [refresh]);

  const entry = describeSession(view);
  const open = () => {
    // A known session overwrites what was typed. When signed out, or after a failed reading, the
    // typed values stay.
    if (data && data.state !== 'signed-out' && !view.error) setTyped({ rootUrl: data.rootUrl, account: data.account });
    setOpen(true);
  };
  return (
    <>
      <Tooltip text={entry.detail}>
        <Button
          look="line"
          icon={toneIcon[entry.tone]}
          className={classes('max-w-full justify-self-start overflow-hidden', toneLook[entry.tone])}
          onClick={open}
        >
          <span className="truncate">{entry.label}</span>
        </Button>
      </Tooltip>
      {isOpen && (
        <SessionDialog
          api={api}
          entry={entry}
          typed={typed}
          onType={setTyped}
          onSession={(status) => {
            // Login and logout answer with the new status, which goes straight into the reading.
            replace(status);
            onChange?.();
          }}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
