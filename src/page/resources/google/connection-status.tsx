import { Ban, CircleCheck, CircleHelp, type LucideIcon, Pause, TriangleAlert } from 'lucide-react';
import { Badge } from '../../shared/kit/badge.js';
import { phrase, t } from '../../shared/language/translate.js';
import { localTime } from '../../shared/local-time.js';
import type { Data } from '../../shared/operations.js';

export type CapabilityStatus = Data<'connections.check'>['capabilities'][number];

interface Props {
  capabilities: readonly Pick<CapabilityStatus, 'capabilityId' | 'status' | 'nextAction' | 'evidence'>[];
  /** Of the services, by capability. */
  names: Readonly<Record<string, string>>;
}

/** What each service of an account came to at its last check, and what to do about it. */
export const ConnectionStatus = ({ capabilities, names }: Props) => (
  <ul aria-label={t('Service status')} className="divide-y divide-line">
    {capabilities.map(({ capabilityId, status, nextAction, evidence }) => {
      const { label, tone, icon } = stateLabels[status];
      return (
        <li key={capabilityId} className="grid gap-0.5 py-2">
          <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
            <span className="min-w-20 font-medium wrap-anywhere">{t(names[capabilityId] ?? capabilityId)}</span>
            <Badge tone={tone} icon={icon}>
              {t(label)}
            </Badge>
            {evidence && (
              <span className="text-xs text-ink-3 tabular-nums">
                {t('Checked')} {localTime(evidence.checkedAt)}
              </span>
            )}
          </div>
          {nextAction !== 'none' && (
            <p className="text-xs text-pretty text-ink-2">{t(capabilityNextActionText[nextAction])}</p>
          )}
        </li>
      );
    })}
  </ul>
);

interface StateLabel {
  label: string;
  tone: 'plain' | 'ok' | 'warn' | 'bad';
  icon: LucideIcon;
}

const stateLabels: Readonly<Record<CapabilityStatus['status'], StateLabel>> = {
  available: { label: phrase('Verified'), tone: 'ok', icon: CircleCheck },
  'needs-login': { label: phrase('Sign-in required'), tone: 'warn', icon: TriangleAlert },
  'missing-scope': { label: phrase('Permission needed'), tone: 'warn', icon: TriangleAlert },
  unknown: { label: phrase('Not checked'), tone: 'plain', icon: CircleHelp },
  stale: { label: phrase('Check again'), tone: 'plain', icon: CircleHelp },
  unreachable: { label: phrase('Cannot reach service'), tone: 'bad', icon: Ban },
  disabled: { label: phrase('Paused'), tone: 'plain', icon: Pause },
  error: { label: phrase('Check failed'), tone: 'bad', icon: TriangleAlert },
  'admin-required': { label: phrase('Administrator approval needed'), tone: 'warn', icon: TriangleAlert },
};

const capabilityNextActionText: Readonly<Record<Exclude<CapabilityStatus['nextAction'], 'none'>, string>> = {
  'sign-in': phrase('Sign in again to restore access.'),
  'review-permissions': phrase('Sign in again and allow this service.'),
  'contact-administrator': phrase('Ask your account administrator to approve this service.'),
  check: phrase('Check services to get a current result.'),
  enable: phrase('Enable the account and its integration to continue.'),
};
