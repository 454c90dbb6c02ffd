import type { EvolveObservationSchema } from '../../../../contracts/improvement/observation.js';
import { compareUnits } from '../../../../kernel/collation.js';
import type { StepContext } from '../signals.js';

/** What the agent has proposed after a task, unless it says that there is nothing to propose. */
export function proposalIn({ trajectory: { _skill_proposal: text = '' } }: EvolveObservationSchema): string {
  return text.toUpperCase().includes('ACTION: NONE') ? '' : text;
}

export function readProposals({ observations }: Pick<StepContext, 'observations'>) {
  const proposals = observations
    .filter((observation) => proposalIn(observation) !== '')
    .map((observation) => {
      const raw = proposalIn(observation);
      return { ...parseProposal(raw), source_task_id: observation.task.id, raw };
    })
    .sort((left, right) => compareUnits(left.source_task_id, right.source_task_id));
  return { proposals, n_proposals: proposals.length };
}

const fields = ['action', 'confidence', 'target', 'analysis', 'type', 'name', 'description'] as const;

function parseProposal(text: string) {
  const found = new Map<string, string>();
  let content: string[] | undefined;
  for (const line of text.split(/\r?\n/)) {
    const head = line.trim().toUpperCase();
    const value = line.slice(line.indexOf(':') + 1).trim();
    const field = fields.find((name) => head.startsWith(`${name.toUpperCase()}:`));
    if (field) found.set(field, value);
    else if (head.startsWith('CONTENT:')) content = [...(content ?? []), ...(value === '' ? [] : [value])];
    else content?.push(line);
  }
  const of = (field: (typeof fields)[number]) => found.get(field) ?? '';
  return {
    action: of('action').toUpperCase(),
    confidence: of('confidence').toUpperCase(),
    target: of('target'),
    analysis: of('analysis'),
    type: of('type').toLowerCase(),
    name: of('name'),
    description: of('description'),
    content: (content ?? []).join('\n').trim(),
  };
}
