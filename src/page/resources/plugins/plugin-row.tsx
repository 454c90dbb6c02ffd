import { Ban, CircleCheck, CircleX, LoaderCircle, type LucideIcon, Trash2, TriangleAlert } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { PluginDesk, Receipt } from './plugin-desk.js';

type Deed = 'cancel' | 'retry' | 'remove';
const over: readonly Deed[] = ['retry', 'remove'];

interface Status {
  word: string;
  icon: LucideIcon;
  look: string;
  deeds: readonly Deed[];
}

/** What can be done with an installation, as it stands. */
const statuses: Readonly<Record<Receipt['status'], Status>> = {
  installing: {
    word: phrase('installing'),
    icon: LoaderCircle,
    look: 'animate-turn text-accent-ink',
    deeds: ['cancel'],
  },
  cancelling: { word: phrase('cancelling'), icon: LoaderCircle, look: 'animate-turn text-ink-3', deeds: [] },
  installed: { word: phrase('installed'), icon: CircleCheck, look: 'text-ok-ink', deeds: ['remove'] },
  failed: { word: phrase('failed'), icon: CircleX, look: 'text-bad-ink', deeds: over },
  cancelled: { word: phrase('cancelled'), icon: Ban, look: 'text-ink-3', deeds: over },
  interrupted: { word: phrase('interrupted'), icon: TriangleAlert, look: 'text-warn-ink', deeds: over },
  removed: { word: phrase('removed'), icon: Trash2, look: 'text-ink-3', deeds: [] },
};

interface Props {
  desk: PluginDesk;
  receipt: Receipt;
  busy: string | undefined;
}

/** A package, and how its installation goes or went. */
export function PluginRow({ desk, receipt, busy }: Props) {
  const { source, status, message } = receipt;
  const { word, icon: Icon, look, deeds } = statuses[status];
  const doing = {
    cancel: { label: t('Cancel activation'), run: () => desk.cancel(receipt) },
    retry: { label: t('Retry installation'), run: () => desk.install(source) },
    remove: { label: t('Remove'), run: () => desk.askToRemove(receipt) },
  };
  return (
    <li className="flex flex-wrap items-center gap-x-4 gap-y-2 py-2.5">
      <div className="flex min-w-56 flex-1 items-start gap-3">
        <Icon aria-hidden className={`mt-0.5 size-4 shrink-0 ${look}`} strokeWidth={1.75} />
        <div className="min-w-0 wrap-anywhere">
          <p className="font-medium">{source}</p>
          <p className="text-xs text-pretty text-ink-3">{`${t(word)} — ${message}`}</p>
        </div>
      </div>
      <div className="ml-auto flex gap-1">
        {deeds.map((deed) => (
          <Button
            key={deed}
            aria-label={`${doing[deed].label} ${source}`}
            busy={busy}
            onClick={() => void doing[deed].run()}
          >
            {doing[deed].label}
          </Button>
        ))}
      </div>
    </li>
  );
}
