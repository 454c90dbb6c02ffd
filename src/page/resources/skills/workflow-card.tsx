/*
 * Shows how far the making or testing of a skill has come, as a list of steps with a badge for the
 * state. The workflow is read from the desk, its texts from the workflows table, and the state of
 * each step from stateOfStep. Activity is a separate line that explains the current job; it
 * follows the desk's busy value and not the workflow, and so can also be used by the form.
 */
import { X } from 'lucide-react';
import { Badge } from '../../shared/kit/badge.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { Section } from '../../shared/kit/section.js';
import { Spinner } from '../../shared/kit/spinner.js';
import { Step, Steps } from '../../shared/kit/steps.js';
import { phrase, t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { ActionNotes } from './action-notes.js';
import type { SkillDesk } from './skill-desk.js';
import { testStatuses } from './skill-status.js';
import { LAST_STEP, stateOfStep, type Workflow, workflows } from './workflow.js';

interface Props {
  desk: SkillDesk;
  /** Says what is done, where the form does not. */
  isAlone?: boolean;
}

/** Follows the making or the test of a skill, and stays until the user has seen how it went. */
export function WorkflowCard({ desk, isAlone }: Props) {
  const workflow = useStore(desk, (state) => state.workflow);
  // No workflow has been begun, or the user has dismissed it.
  if (!workflow) return null;
  const { mode, state, target } = workflow;
  const { label, title, steps } = workflows[mode];
  // An empty target adds nothing to the title, not even the dot. The dismiss button appears once
  // the state is no longer running; it clears the workflow on the desk, which makes this card
  // render nothing.
  return (
    <Section
      title={`${t(title)}${target && ` · ${target}`}`}
      name={t(label)}
      actions={
        <div className="flex min-h-7 items-center gap-2">
          <WorkflowState {...workflow} />
          {state !== 'running' && (
            <IconButton
              icon={X}
              label={t('Dismiss workflow status')}
              onClick={() => desk.set({ workflow: undefined })}
            />
          )}
        </div>
      }
    >
      <Steps label={t(title)}>
        {steps.map((each, index) => (
          <Step
            key={each.title}
            state={stateOfStep(index + 1, workflow)}
            title={`${t('Step {step}', { step: index + 1 })} · ${t(each.title)}`}
            hint={t(each.hint)}
          />
        ))}
      </Steps>
      {isAlone && <Activity desk={desk} />}
      <ActionNotes desk={desk} />
    </Section>
  );
}

/**
 * A finished workflow gets the same label, tone and icon as the test status in the table, followed
 * by the progress: passed at step 4 reads Passed (4/4).
 */
function WorkflowState({ state, step }: Workflow) {
  const progress = `(${step}/${LAST_STEP})`;
  if (state !== 'running') {
    const { label, ...look } = testStatuses[state];
    return <Badge {...look}>{`${t(label)} ${progress}`}</Badge>;
  }
  return (
    <Badge tone="info">
      <Spinner />
      {`${t('In progress')} ${progress}`}
    </Badge>
  );
}

/**
 * The keys are the busy values that deserve an explanation, plus copying, which is no busy value
 * but is derived in Activity.
 */
const activities = {
  copying: phrase('Checking the skill files and saving them to the library…'),
  creating: phrase(
    'Reading the source, organizing reference files, and generating a description with the Low Profile model. This may take a few minutes…',
  ),
  testing: phrase(
    'Checking login requirements and running the Low Profile model to read the skill and try its instructions. This may run CLI commands or API requests. The saved skill is kept if testing fails.',
  ),
  preview: phrase('Skill saved. Loading the content preview…'),
} as const;

/** What the application does at the moment, if that takes long. */
export function Activity({ desk }: { desk: SkillDesk }) {
  // Creating from a folder gets its own text, because the general one speaks of a model and of
  // minutes. Any other busy value, or undefined, passes through as it is.
  const activity = useStore(desk, ({ busy, draft }) =>
    busy === 'creating' && draft.method === 'folder' ? 'copying' : busy,
  );
  // Reading and removing have no text in activities. Leaving them out here also narrows the type,
  // so the lookup below compiles; a new busy value needs either a text or a place in this line.
  if (!activity || activity === 'reading' || activity === 'removing') return null;
  return (
    <p role="status" className="flex items-start gap-2 text-pretty text-ink-2">
      <span className="mt-0.5">
        <Spinner />
      </span>
      {t(activities[activity])}
    </p>
  );
}
