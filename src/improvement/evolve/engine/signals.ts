import type { EvolveObservationSchema } from '../../../contracts/improvement/observation.js';
import type { InMemoryAgentWorkspace } from './agent-workspace.js';
import type { READERS } from './readers.js';

/** What the request sets for readers and operators. */
export interface EngineSettings {
  /** The skills that come with the agent. */
  readonly protect_skills: readonly string[];
  readonly max_skills: number;
  readonly prompt_max_chars: number;
  /** The instructions that come with the agent. */
  readonly seed_prompt: string;
  readonly strict_parity: boolean;
}

export type ReaderName = keyof typeof READERS;

/** What the readers of a step have found so far, by their names. One that has failed leaves a signal with nothing in it. */
export type Signals = { readonly [Name in ReaderName]?: Partial<ReturnType<(typeof READERS)[Name]>> };

/** All that a step looks at. Nobody changes it but for the workspace, which the operators work on. */
export interface StepContext {
  readonly observations: readonly EvolveObservationSchema[];
  readonly workspace: InMemoryAgentWorkspace;
  readonly signals: Signals;
  readonly settings: EngineSettings;
}
