import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';

export type GuideView = Data<'connections.setup.inspect'>;

/** A guide, and whether its account could be tried now. */
export interface Guide {
  view: GuideView;
  /** Signed in and allowed for all that the guide needs, although no check says so yet. */
  isAllowed: boolean;
}

export const isPassed = ({ stages }: GuideView, number: number): boolean => stages[number - 1]?.state !== 'waiting';

/** The step that the user can take now, in the order of the guide. */
export function stepsOf({ view, isAllowed }: Guide) {
  const isActive = view.setup.state === 'active';
  const isPrepared = isActive && isPassed(view, 5);
  return {
    isActive,
    /** For connectors of the user's own, the trial itself is the first check of the service. */
    canTry: isPrepared || (isActive && isAllowed),
    canSkip: isPrepared,
    canFinish: isActive && isPassed(view, 6),
    canResume: !isActive && view.blocker === null,
    canCancel: view.setup.state !== 'cancelled',
  };
}

/** Other states read as the host names them. */
export function statusOf({ status, currentStage }: GuideView): string {
  if (status === 'waiting-user') return t('Step {v0} · Waiting for your next action', { v0: currentStage });
  return status === 'review-required' ? t('Settings changed. Resume and review the setup.') : status;
}
