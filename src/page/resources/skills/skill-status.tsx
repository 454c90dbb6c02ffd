/*
 * Holds the label, tone and icon for each test status and draws them as a badge, so that table,
 * filter and workflow card agree. A small chip for a credential's label is here too; it shows
 * nothing without a label.
 */
import { CircleCheck, CircleDashed, CircleX, KeyRound, TriangleAlert } from 'lucide-react';
import type { SkillTestReceiptSchema } from '../../../contracts/skills/skills.js';
import { Badge } from '../../shared/kit/badge.js';
import { phrase, t } from '../../shared/language/translate.js';

/**
 * Covers the receipt statuses and untested, which stands for a skill without a receipt.
 */
export const testStatuses = {
  passed: { label: phrase('Passed'), tone: 'ok', icon: CircleCheck },
  login_required: { label: phrase('Login required'), tone: 'warn', icon: TriangleAlert },
  failed: { label: phrase('Failed'), tone: 'bad', icon: CircleX },
  untested: { label: phrase('Untested'), tone: 'plain', icon: CircleDashed },
} as const;

/** How the last test of a skill went. */
export const TestStatus = ({ status }: { status: SkillTestReceiptSchema['status'] | 'untested' }) => {
  // Takes the label out, so only tone and icon reach the badge as props.
  const { label, ...look } = testStatuses[status];
  return <Badge {...look}>{t(label)}</Badge>;
};

/** What a skill signs in with. */
export const CredentialChip = ({ label }: { label: string | undefined }) =>
  label && (
    <span className="inline-flex max-w-full items-center gap-1 text-xs text-ink-3">
      <KeyRound aria-hidden className="size-3.5 shrink-0" strokeWidth={1.75} />
      <span className="truncate">{label}</span>
    </span>
  );
