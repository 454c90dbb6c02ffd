/*
 * Describes the progress of making or testing a skill: the texts of both workflows, the state a
 * run is in, and the functions that work out the next step and the look of each step. Since no
 * progress is reported in between, steps advance by time, once every STEP_MS. The functions are
 * pure and return a value; keeping the workflow and running the timer is left to the callers.
 */
import type { SkillTestReceiptSchema } from '../../../contracts/skills/skills.js';
import { type StepState, stepState } from '../../shared/kit/steps.js';
import { phrase } from '../../shared/language/translate.js';

/** How the making or the test of a skill goes, as far as a clock can tell. */
export interface Workflow {
  mode: 'create' | 'test';
  /**
   * Counts from 1 up to LAST_STEP.
   */
  step: number;
  state: 'running' | SkillTestReceiptSchema['status'];
  /** The name of the skill, or what it is made of. */
  target: string;
}

/**
 * The keys are the values of Workflow.mode. Within one mode the step titles have to differ, as the
 * card uses them as React keys.
 */
export const workflows = {
  create: {
    label: phrase('Skill creation progress'),
    title: phrase('Create Skill Workflow'),
    steps: [
      {
        title: phrase('Collect & validate source'),
        hint: phrase('Read folder files, traverse CLI --help hierarchy, or parse Document / OpenAPI spec.'),
      },
      {
        title: phrase('Compile progressive structure'),
        hint: phrase('Build SKILL.md overview, section maps (s/*.md), and leaf chapters (c/*.md).'),
      },
      {
        title: phrase('Synthesize skill description'),
        hint: phrase('Low Profile model combines your purpose with the compiled overview.'),
      },
      {
        title: phrase('Bind credential & save version'),
        hint: phrase('Attach credential policy and commit SHA-256 version to library.'),
      },
    ],
  },
  test: {
    label: phrase('Skill testing progress'),
    title: phrase('Test Skill Workflow (Low Profile)'),
    steps: [
      {
        title: phrase('Check credential & login readiness'),
        hint: phrase('Verify bound credential, environment variables, or CLI / OAuth login state.'),
      },
      {
        title: phrase('Prepare confined sandbox'),
        hint: phrase('Mount SKILL.md → s/*.md → c/*.md snapshots and Seatbelt sandbox for Low Profile.'),
      },
      {
        title: phrase('Progressive document navigation'),
        hint: phrase('Low Profile model reads SKILL.md, selects section s/*.md, and inspects c/*.md.'),
      },
      {
        title: phrase('Execute verification & record receipt'),
        hint: phrase('Run read-only CLI/API check and save Passed / Login required / Failed receipt.'),
      },
    ],
  },
} as const;

/**
 * Has to equal the number of steps in both workflows above; it ends the advance and is the total
 * shown in the badge.
 */
export const LAST_STEP = 4;
/** Nobody hears from the host before all is done. */
export const STEP_MS = 1_800;

/**
 * Translates the state of the whole run into the look of a step. login_required becomes attention
 * and not failed, since the user can put it right by signing in.
 */
const states = { running: 'running', passed: 'done', login_required: 'attention', failed: 'failed' } as const;

/** Steps count from 1. */
export const stateOfStep = (number: number, { step, state }: Pick<Workflow, 'step' | 'state'>): StepState =>
  stepState(number, step, states[state]);

/**
 * Starting from step 1, the ticks at 1.8, 3.6 and 5.4 seconds lead to steps 2, 3 and 4. There it
 * waits, still running, until the result is known. A workflow that is finished or at its last step
 * comes back as the same object, otherwise a copy is made.
 */
export const nextStep = (workflow: Workflow): Workflow =>
  workflow.state === 'running' && workflow.step < LAST_STEP ? { ...workflow, step: workflow.step + 1 } : workflow;
