import { z } from 'zod';
import { DigestSchema } from '../../../contracts/identifiers.js';
import { CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';
import { sha256 } from '../../../kernel/json.js';
import { catalogVersion } from './workspace-rule.js';

const MAX = 64;
const atMost = <Item extends z.ZodType>(item: Item, what: string) =>
  z.array(item).max(MAX, `A workspace keeps at most ${MAX} ${what}. Nothing was changed.`);

const active = atMost(DigestSchema, 'active rules');
/** The rules that a workspace was ever offered, which of them hold, and which held before. Nothing is taken out. */
const CatalogueState = z.strictObject({
  active,
  proposals: atMost(
    z.strictObject({
      /** Of the rule's text: another text is another proposal. */
      id: DigestSchema,
      rule: CatalogRuleSchema,
      /** Holds for the rules that were in force then. */
      validation: z.strictObject({ id: DigestSchema, version: z.string() }).optional(),
    }),
    'proposed rules',
  ),
  history: atMost(z.strictObject({ version: z.string(), active }), 'earlier catalog versions'),
});
export type CatalogueState = z.output<typeof CatalogueState>;
export type Proposal = CatalogueState['proposals'][number];

export const readState = (text: string | undefined): CatalogueState =>
  text === undefined ? { active: [], proposals: [], history: [] } : CatalogueState.parse(JSON.parse(text));

/** Throws when a limit would be passed. */
export function writeState(state: CatalogueState): string {
  const { data, error } = CatalogueState.safeParse(state);
  if (error) throw new Error(error.issues.map(({ message }) => message).join(' '));
  return JSON.stringify(data);
}

/** In the order in which they were activated. */
export const activeRules = ({ active, proposals }: CatalogueState): CatalogRuleSchema[] =>
  active.flatMap((id) => proposals.find((proposal) => proposal.id === id)?.rule ?? []);

export const versionOf = (state: CatalogueState): string => catalogVersion(activeRules(state));

export const proposalId = (rule: CatalogRuleSchema): string => sha256(JSON.stringify(rule));

export const withProposal = (state: CatalogueState, changed: Proposal): CatalogueState => ({
  ...state,
  proposals: state.proposals.map((proposal) => (proposal.id === changed.id ? changed : proposal)),
});

/** Puts other rules in force and remembers the ones before. */
export const withActive = (state: CatalogueState, active: string[]): CatalogueState => ({
  ...state,
  active,
  history: [...state.history, { version: versionOf(state), active: state.active }],
});
