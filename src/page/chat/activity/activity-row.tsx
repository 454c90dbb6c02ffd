import { Check, CirclePause, OctagonAlert, Square } from 'lucide-react';
import { catalogIcon } from '../../shared/avatar/catalog-icon.js';
import { classes } from '../../shared/kit/classes.js';
import { Spinner } from '../../shared/kit/spinner.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Activity } from '../store/chat-state.js';

const categories = {
  think: { kind: phrase('Preparing'), icon: 'lucide:message-square', tone: 'text-chart-4 bg-chart-4/12' },
  read: { kind: phrase('Reading'), icon: 'lucide:search', tone: 'text-accent-ink bg-accent-ink/12' },
  create: { kind: phrase('Creating'), icon: 'lucide:file-text', tone: 'text-chart-3 bg-chart-3/12' },
  action: { kind: phrase('Running'), icon: 'lucide:wrench', tone: 'text-ink-3 bg-ink-3/12' },
} as const;

const statuses = {
  succeeded: { kind: phrase('Step completed'), icon: Check, tone: 'text-ok-ink bg-ok-soft' },
  failed: { kind: phrase('Step failed'), icon: OctagonAlert, tone: 'text-bad-ink bg-bad-soft' },
  waiting: { kind: phrase('Waiting'), icon: CirclePause, tone: 'text-warn-ink bg-warn-soft' },
  stopped: { kind: phrase('Stopped'), icon: Square, tone: categories.action.tone },
} as const;

interface Step {
  category: Activity['category'];
  status: Activity['status'] | 'stopped';
}

interface Props extends Step {
  label: string;
  detail?: string;
  /** In the list of earlier steps. */
  compact?: boolean;
}

/** One step of what an agent does. */
export function ActivityRow({ category, status, label, detail, compact = false }: Props) {
  const { kind } = status === 'running' ? categories[category] : statuses[status];
  return (
    <div className={classes('flex min-w-0 gap-2', compact ? 'items-center' : 'items-start')}>
      <ActivityIcon category={category} status={status} />
      <div className={classes('min-w-0', compact && 'flex gap-1.5')}>
        <p className={classes('flex items-center gap-1.5 text-xs text-ink-3', compact && 'w-24 shrink-0')}>
          {t(kind)}
          {status === 'running' && !compact && <Spinner />}
        </p>
        <p className={classes('wrap-anywhere', compact ? 'text-xs text-ink-2' : 'font-medium')}>{label}</p>
        {detail && <p className="wrap-anywhere text-ink-2">{detail}</p>}
      </div>
    </div>
  );
}

function ActivityIcon({ category, status }: Step) {
  const { tone } = status === 'running' ? categories[category] : statuses[status];
  const Icon = status === 'running' ? undefined : statuses[status].icon;
  return (
    <span aria-hidden className={classes('grid size-7 shrink-0 place-items-center rounded-md', tone)}>
      {Icon ? <Icon className="size-4" strokeWidth={1.75} /> : catalogIcon(categories[category].icon)}
    </span>
  );
}
