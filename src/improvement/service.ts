import { type Ground, type Opened, quiet } from '../kernel/roster.js';
import { type Evaluating, type EvaluationGround, openEvaluations } from './evaluation/open-evaluations.js';
import type { EvolutionServices } from './evolve/agent-evolution.js';
import { type Evolving, openEvolution } from './evolve/open-evolution.js';
import { AgentImprovements } from './versions/agent-improvements.js';
import { KeptVersions } from './versions/kept-versions.js';
import type { ImprovementServices } from './versions/parts.js';

export type { Copy, CopyTerms, OpenCopy } from './evaluation/copy.js';

export interface Improving extends Evolving, Evaluating {
  /** Changes of agents that wait for the user's decision, and the versions that have come of them. */
  readonly improvements: AgentImprovements;
  /** The way back from what agents change of themselves and of each other. */
  readonly versions: KeptVersions;
}

type Services = ImprovementServices & Omit<EvolutionServices, 'improvements'> & EvaluationGround;

export function openImprovement(ground: Ground, services: Services): Opened<Improving> {
  const improvements = quiet(new AgentImprovements(services));
  return {
    improvements,
    versions: quiet(new KeptVersions(services)),
    ...openEvolution(ground, { ...services, improvements }),
    ...openEvaluations(ground, services),
  };
}
