import { asSent } from '../../shared/as-sent.js';
import type { Data, Input } from '../../shared/operations.js';

/** What a bundle brings, and what the user takes over of it. Nothing is taken over by itself. */
export interface Review {
  bundle: Data<'agents.import.preview'>;
  /** The roots of the plug-ins that the agent may load. */
  plugins: readonly string[];
  bash: boolean;
  /** Whether the agent may change the workspace ontology. */
  writesOntology: boolean;
  /** The folder of a coding project, none while it is blank. */
  coding: string;
  /** One path on each line. */
  inputs: string;
}

export const reviewOf = (bundle: Review['bundle']): Review => ({
  bundle: JSON.parse(asSent(JSON.stringify(bundle))), // all its texts can be a stranger's
  plugins: [],
  bash: false,
  writesOntology: false,
  coding: '',
  inputs: '',
});

/** The decisions as the host wants them. Accounts are never assigned by an import. */
export function sentReview({
  bundle,
  plugins,
  bash,
  writesOntology,
  coding,
  inputs,
}: Review): Input<'agents.import'>['review'] {
  const projectDirectory = coding.trim();
  const lines = inputs.split('\n').map((line) => line.trim());
  return {
    digest: bundle.digest,
    connections: {},
    plugins: [...plugins],
    bash,
    ...(writesOntology && { ontologyAccess: 'read-write' }),
    inputs: lines.filter(Boolean),
    coding: projectDirectory ? { projectDirectory, packages: [], skills: [], extensions: [] } : null,
  };
}
