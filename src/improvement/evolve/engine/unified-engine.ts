import type {
  FeedbackCapabilitySchema,
  MutationReportSchema,
  RegimeTagSchema,
} from '../../../contracts/improvement/diagnosis.js';
import type { EvolveObservationSchema } from '../../../contracts/improvement/observation.js';
import { cutText } from '../../../kernel/text.js';
import type { InMemoryAgentWorkspace } from './agent-workspace.js';
import { choosePlan, type EnginePlan } from './controller.js';
import { OPERATORS } from './operators.js';
import { READERS } from './readers.js';
import { detectRegime } from './regime.js';
import { type Scope, scopeGrants } from './scope.js';
import type { EngineSettings, ReaderName, Signals, StepContext } from './signals.js';

export interface StepResult {
  /** Begins with `ENGINE_SUMMARY`. */
  readonly summary: string;
  readonly regime: RegimeTagSchema;
  readonly plan: EnginePlan;
  readonly signals: Readonly<Record<string, unknown>>;
}

export const ENGINE_SUMMARY = 'UnifiedEngine: recipe=';

/** Diagnoses an agent by fixed rules. It changes the workspace: hand it a copy. */
export class UnifiedEngine {
  constructor(
    private readonly capability: FeedbackCapabilitySchema,
    private readonly settings: EngineSettings,
  ) {}

  step(workspace: InMemoryAgentWorkspace, observations: readonly EvolveObservationSchema[]): StepResult {
    const before = workspace.clone();
    const regime = detectRegime(this.capability, observations, workspace);
    const plan = choosePlan(regime, this.capability);
    const context = { observations, workspace, settings: this.settings };

    let signals: Signals = {};
    for (const name of plan.readers) signals = { ...signals, [name]: read(name, { ...context, signals }) };
    const judged = signals.LLMJudgeReader?.pass_rate;

    const reports = plan.operators.map((operator_name): MutationReportSchema => {
      const changes = OPERATORS[operator_name].apply({ ...context, signals }, plan.artifact_scope);
      return { operator_name, ...changes };
    });
    this.#restore(workspace, before, plan.artifact_scope);
    return {
      summary: summaryOf(plan, reports),
      regime: { ...regime, pass_rate: regime.pass_rate ?? judged ?? null },
      plan,
      signals,
    };
  }

  /** Takes back what the plan does not allow, and changes of the agent's built-in skills. */
  #restore(workspace: InMemoryAgentWorkspace, before: InMemoryAgentWorkspace, scope: Scope): void {
    const { protect_skills, strict_parity } = this.settings;
    if (!scopeGrants(scope, 'prompts')) workspace.writePrompt(before.readPrompt());
    if (!scopeGrants(scope, 'skills')) {
      for (const { name } of workspace.listSkills()) workspace.deleteSkill(name);
      for (const { name } of before.listSkills()) workspace.writeSkill(name, before.readSkill(name));
    } else if (!strict_parity) {
      for (const name of protect_skills) {
        const text = before.readSkill(name);
        if (text !== '') workspace.writeSkill(name, text);
      }
    }
  }
}

/** One reader that fails keeps no other from its work. */
function read(name: ReaderName, context: StepContext): unknown {
  try {
    return READERS[name](context);
  } catch (error) {
    const text = error instanceof Error ? `${error.name}: ${error.message}` : String(error);
    return { _error: cutText(text, { units: 200 }) };
  }
}

function summaryOf({ operators }: EnginePlan, reports: readonly MutationReportSchema[]): string {
  const mutations = reports.reduce((total, { count }) => total + count, 0);
  const named = (list: string) =>
    reports.reduce((total, { details: { [list]: names } }) => total + (Array.isArray(names) ? names.length : 0), 0);
  const added = named('skills_added');
  const removed = named('skills_removed');
  return `${ENGINE_SUMMARY}${JSON.stringify(operators)}, ${mutations} mutations, ${added} skills_added, ${removed} skills_removed, verdict=no_verify`;
}
