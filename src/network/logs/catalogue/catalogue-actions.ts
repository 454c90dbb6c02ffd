import type { CatalogInput, CatalogResponse, CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';
import {
  activeRules,
  type CatalogueState,
  proposalId,
  versionOf,
  withActive,
  withProposal,
} from './catalogue-state.js';
import type { Validation } from './validate-rule.js';
import { compileRule } from './workspace-rule.js';

export interface ValidationRequest {
  readonly rule: CatalogRuleSchema;
  readonly active: readonly CatalogRuleSchema[];
  readonly version: string;
  readonly proposalId: string;
}

/** Tries a rule on the events of an analysis. The id stands for all that was looked at. */
export type Validate = (runId: string, request: ValidationRequest) => Promise<Validation & { readonly id: string }>;

/** What an action answers, and the state that it leaves when that is another one. Throws why it cannot be done. */
export interface Outcome {
  readonly response: CatalogResponse;
  readonly next?: CatalogueState;
}

/** The life of a workspace's own rules: proposed, validated, active, and back again. */
export async function act(state: CatalogueState, input: CatalogInput, validate: Validate): Promise<Outcome> {
  const version = versionOf(state);
  switch (input.action) {
    case 'inspect':
      return { response: { version, ...proposalAt(state, input.offset), versions: versionsOf(state) } };
    case 'propose': {
      compileRule(input.rule);
      const id = proposalId(input.rule);
      const response = { version, proposalId: id };
      if (state.proposals.some((proposal) => proposal.id === id)) return { response };
      return { response, next: { ...state, proposals: [...state.proposals, { id, rule: input.rule }] } };
    }
    case 'validate': {
      const { id: proposalId, rule } = proposalOf(state, input.proposalId);
      const request = { rule, active: activeRules(state), version, proposalId };
      const { id, valid, issues, matched } = await validate(input.runId, request);
      return {
        response: { version, proposalId, valid, issues, matched, ...(valid && { validationId: id }) },
        next: withProposal(state, { id: proposalId, rule, ...(valid && { validation: { id, version } }) }),
      };
    }
    case 'activate': {
      const { id, validation } = proposalOf(state, input.proposalId);
      if (state.active.includes(id)) return { response: { version, proposalId: id } };
      const isProven = validation?.version === version && validation.id === input.validationId;
      if (input.expectedVersion !== version || !isProven) {
        throw new Error('Validate this exact proposal against the current catalog before activation');
      }
      const next = withActive(state, [...state.active, id]);
      return { response: { version: versionOf(next), proposalId: id }, next };
    }
    case 'rollback': {
      const { targetVersion, expectedVersion } = input;
      if (version === targetVersion) return { response: { version } };
      if (version !== expectedVersion) throw new Error('Catalog version changed');
      const target = state.history.find((earlier) => earlier.version === targetVersion);
      if (!target) throw new Error('Unknown catalog version');
      return { response: { version: targetVersion }, next: withActive(state, target.active) };
    }
  }
}

function proposalAt({ proposals, active }: CatalogueState, offset: number) {
  const items = proposals
    .slice(offset, offset + 1)
    .map(({ id, rule }) => ({ proposalId: id, rule, active: active.includes(id) }));
  const end = offset + items.length;
  return { items, nextOffset: end < proposals.length ? end : null };
}

const versionsOf = (state: CatalogueState): string[] => [
  ...new Set([versionOf(state), ...state.history.map(({ version }) => version)]),
];

function proposalOf({ proposals }: CatalogueState, id: string) {
  const proposal = proposals.find((proposal) => proposal.id === id);
  if (!proposal) throw new Error('Unknown proposal');
  return proposal;
}
