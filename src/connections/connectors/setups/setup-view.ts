import {
  type ConnectionSetupSchema,
  type ConnectionSetupViewSchema,
  setupStages,
} from '../../../contracts/connections/setups.js';
import type { Blocker, SetupEvidence } from './setup-evidence.js';

type Stage = ConnectionSetupViewSchema['stages'][number];

/** What goes on for a guide at the moment, by itself. */
export interface SetupActivity {
  readonly stage: number;
  readonly state: 'running' | 'failed';
  readonly detail: string;
}

const blocked: Readonly<Record<Blocker, { stage: number; detail: string }>> = {
  'workspace-changed': {
    stage: 5,
    detail:
      'This guide belongs to an assistant in another workspace. Return to that workspace to continue, or cancel this guide and start a new one here.',
  },
  'agent-unavailable': {
    stage: 5,
    detail:
      'The selected assistant is unavailable in this workspace. Return to its workspace if it still exists, or cancel this guide and start a new one with an available assistant.',
  },
  'account-unavailable': {
    stage: 3,
    detail: 'The saved account is unavailable. Cancel this guide and start a new one with an available account.',
  },
};

export function blockedView(setup: ConnectionSetupSchema, blocker: Blocker): ConnectionSetupViewSchema {
  const { stage: currentStage, detail } = blocked[blocker];
  const stages = setupStages.map((label, index): Stage => {
    const own = index === 0 ? 'Your saved task is preserved above.' : detail;
    return { number: index + 1, label, state: 'waiting', detail: own };
  });
  return { setup, status: restingState(setup) ?? 'review-required', blocker, activity: detail, currentStage, stages };
}

const restingState = ({ state }: ConnectionSetupSchema) =>
  state === 'paused' || state === 'cancelled' ? state : undefined;

/** Whether the result that the user has accepted, or done without, is of how things stand now. */
export const hasResult = (setup: ConnectionSetupSchema, { prepared, fingerprint }: SetupEvidence): boolean =>
  prepared && setup.resultFingerprint === fingerprint && (setup.resultExecutionId !== null || setup.skippedResult);

export function setupView(
  setup: ConnectionSetupSchema,
  evidence: SetupEvidence,
  activity: SetupActivity | undefined,
): ConnectionSetupViewSchema {
  const gates = gatesOf(setup, evidence);
  const stages = gates.map(({ passed, detail }, index): Stage => {
    const isSkipped = index === 5 && setup.skippedResult;
    const state = passed ? (isSkipped ? 'skipped' : 'complete') : 'waiting';
    return { number: index + 1, label: setupStages[index] ?? '', state, detail };
  });
  const next = stages.find(({ state }) => state === 'waiting')?.number ?? setupStages.length;
  const shown = activity?.stage === next && setup.state === 'active' ? activity : undefined;
  const isComplete = stages.at(-1)?.state === 'complete';
  return {
    setup,
    status:
      restingState(setup) ??
      (isComplete ? 'complete' : setup.state === 'complete' ? 'review-required' : (shown?.state ?? 'waiting-user')),
    blocker: null,
    activity: shown?.detail ?? null,
    currentStage: setup.focus ?? next,
    stages,
  };
}

function gatesOf(setup: ConnectionSetupSchema, evidence: SetupEvidence): { passed: boolean; detail: string }[] {
  const { account, signedIn, checked, accessApproved, prepared } = evidence;
  const isResult = hasResult(setup, evidence);
  const isComplete = setup.state === 'complete' && isResult;
  const gate = (passed: boolean, whenPassed: string, otherwise = whenPassed) => ({
    passed,
    detail: passed ? whenPassed : otherwise,
  });
  return [
    gate(true, 'Task and assistant selected. Review the saved task above.'),
    gate(
      account.connectorAvailable && account.pluginEnabled,
      'Connector is active. Use its declared tools and verify the task result below.',
    ),
    gate(
      signedIn,
      'Selected account permissions are available.',
      'Sign in to the selected service and grant the requested capabilities.',
    ),
    gate(
      checked,
      'Recent service checks passed. Actual task usefulness is verified in step 6.',
      'Run Check service access after starting or resuming this guide. Expired or failed checks cannot complete this step.',
    ),
    gate(
      prepared,
      'Tools and application access are ready.',
      accessApproved
        ? 'Application access is approved. Run a fresh service access check before verifying the task.'
        : 'Allow this connection for the app in the Connect card; all Agents and model profiles share that permission.',
    ),
    gate(
      isResult,
      setup.skippedResult
        ? 'You chose to skip the task trial; usefulness has not been verified.'
        : 'You confirmed a successful Agent execution after reviewing its result.',
      'Run the task with this Agent, inspect its result, then confirm that execution. You may explicitly skip this trial.',
    ),
    gate(
      isComplete,
      'Setup saved. Future access still checks account and model permissions.',
      'Confirm the setup after the required steps are ready.',
    ),
  ];
}
