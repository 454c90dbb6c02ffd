import { CircleAlert, CircleCheck, CircleHelp, CirclePause } from 'lucide-react';
import { Badge } from '../../shared/kit/badge.js';
import { t } from '../../shared/language/translate.js';
import { type AccountStatus, statusLabels } from './account-status.js';

const needed = { tone: 'warn', icon: CircleAlert } as const;
const looks = {
  available: { tone: 'ok', icon: CircleCheck },
  paused: { tone: 'plain', icon: CirclePause },
  unknown: { tone: 'plain', icon: CircleHelp },
  'signed-out': needed,
  untested: needed,
  'not-allowed': needed,
} as const;

export const StatusBadge = ({ status }: { status: AccountStatus }) => (
  <Badge {...looks[status]}>{t(statusLabels[status])}</Badge>
);
