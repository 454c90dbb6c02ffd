import { Confirm } from '../../shared/kit/confirm.js';
import { t } from '../../shared/language/translate.js';
import type { Improvement } from './improvement-history.js';

/** An earlier version that the user has chosen. */
export type Restoration = { readonly entry: Improvement } & (
  | { readonly action: 'rollback' }
  | { readonly action: 'restore-version' | 'restore-initial'; readonly commit: string }
);

interface Props {
  restoration: Restoration;
  onConfirm: () => Promise<void>;
  onClose: () => void;
}

export function RestoreQuestion({ restoration: { action }, onConfirm, onClose }: Props) {
  const { title, act, effect } = questions[action]();
  return (
    <Confirm title={title} act={act} acting={t('Restoring…')} look="solid" onConfirm={onConfirm} onClose={onClose}>
      {effect}
    </Confirm>
  );
}

const questions = {
  rollback: () => ({
    title: t('Restore previous version?'),
    act: t('Restore previous version'),
    effect: t(
      "Restore this improvement's previous settings and resources. This starts a fresh conversation; retained history remains. External actions, project edits and outputs are not reversed.",
    ),
  }),
  'restore-version': () => ({
    title: t('Restore this version?'),
    act: t('Restore this version'),
    effect: t(
      "Directly restore this historical version's settings and resources in one step without rolling back one by one.",
    ),
  }),
  'restore-initial': () => ({
    title: t('Restore initial version?'),
    act: t('Restore initial version'),
    effect: t('Restore the Agent to its original state before any improvements were applied.'),
  }),
} as const;
