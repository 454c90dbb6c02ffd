import type { ImprovementEvolvedSchema, ImprovementEvolveSchema } from '../../contracts/improvement/evolution.js';
import { ImprovementPrepareSchema } from '../../contracts/improvement/improvement.js';
import { Refusal } from '../../contracts/operation.js';
import { compareUnits } from '../../kernel/collation.js';
import { cutText } from '../../kernel/text.js';
import type { ImprovableAgents } from '../improvable-agents.js';
import { ENGINE_SUMMARY } from './engine/unified-engine.js';
import type { Subject } from './subject.js';

/** A new whole text, or null for a file that goes. */
export interface ResourceChange {
  readonly path: string;
  readonly content: string | null;
}

type Texts = ReadonlyMap<string, string>;

/** What the model was not shown as a text of its own stands in neither map, and so stays as it is. */
export function changesBetween(before: Texts, after: Texts): ResourceChange[] {
  const paths = [...new Set([...before.keys(), ...after.keys()])].sort(compareUnits);
  const changes = paths
    .filter((path) => before.get(path) !== after.get(path))
    .map((path) => ({ path, content: after.get(path) ?? null }));
  if (changes.length > 20 || changes.some(({ content }) => content && content.length > 16_000)) {
    throw new Refusal(
      'AGENT_INVALID',
      "The model's changes exceed the improvement limit of 20 files and 16,000 characters per replacement. Request a smaller change; no files were truncated or applied.",
    );
  }
  return changes;
}

export function proposalOf(
  { agent }: Subject,
  { reason }: ImprovementEvolveSchema,
  summary: string,
  resources: readonly ResourceChange[],
): ImprovementPrepareSchema {
  const isOfEngine = summary.startsWith(ENGINE_SUMMARY);
  const told = isOfEngine ? `Updated ${resources.map(({ path }) => path).join(', ')}` : summary;
  const short = cutText(told, { units: 600 });
  const trialPrompt = cutText(agent.defaultTask.trim(), { units: 2_000 });
  return ImprovementPrepareSchema.parse({
    agentId: agent.id,
    expectedRevision: agent.revision,
    summary: short,
    reason: reason ?? short,
    ...(trialPrompt !== '' && { trialPrompt }),
    resources,
  });
}

/** Stores the proposal. When it is not accepted as the agent's version, it stays for the user to look at. */
export async function storeProposal(
  agents: ImprovableAgents,
  { source }: Subject,
  proposal: ImprovementPrepareSchema,
  autoApply: boolean,
): Promise<Pick<ImprovementEvolvedSchema, 'improvement' | 'applied'>> {
  const improvement = await agents.prepare(proposal, source);
  if (!autoApply) return { improvement, applied: null };
  const { agentId, expectedRevision, reason } = proposal;
  const applied = await agents.apply({ agentId, improvementId: improvement.id, expectedRevision, reason }, source);
  return { improvement, applied };
}
