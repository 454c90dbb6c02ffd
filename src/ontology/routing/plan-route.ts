import { jsonBytes } from '../../contracts/request.js';
import { catalogText } from '../../formats/candidate-catalog.js';
import { cutText } from '../../kernel/text.js';
import { candidatePage } from '../graph/candidates.js';
import { dataCategories } from '../graph/data-categories.js';
import { shorten } from '../graph/fitting.js';
import type { KnownEntity } from '../graph/known-entities.js';
import { selectCandidates } from '../graph/select-candidates.js';
import type { OntologyStore } from '../graph/store.js';
import { findDeterministicAliasInPrompt, namesakes } from './alias-match.js';
import { categoryBlock } from './category-block.js';
import { type OntologyRoute, type RoutePlan, type Shortlisted, undecided } from './route.js';
import { formatInjectedSubgraph } from './subgraph-block.js';

const MAX_CANDIDATES = 50;
const MAX_INPUT_BYTES = 24_000;
const MAX_REQUEST_CHARS = 512;

export interface RouteTerms {
  /** The agent that is to do the task. */
  readonly targetId: string;
  /** Whether somebody can be asked which thing the task is about. */
  readonly hasChooser: boolean;
  /** Whether the model may be shown the candidates. */
  readonly allowModelCatalog: boolean;
}

/** Finds what the task is about, as far as the graph alone can tell. */
export function planRoute(store: OntologyStore, task: string, terms: RouteTerms): RoutePlan {
  if (terms.targetId === 'create-agent') {
    const categories = dataCategories(store.database);
    if (categories.length > 0) return { source: 'category-match', injectedContext: categoryBlock(categories) };
  }
  const entities = store.known.listActiveEntitiesForRouting();
  if (entities.length === 0) return undecided('empty-ontology');
  const match = findDeterministicAliasInPrompt(task, entities);
  if (match) {
    const { namespace, value } = match.alias;
    const routing = `Matched alias ${namespace}:${value}`;
    const others = namesakes(match, entities).map(shortlisted);
    return { source: 'alias-match', injectedContext: formatInjectedSubgraph(store, match.entityId, routing, others) };
  }
  if (!terms.hasChooser) return terms.allowModelCatalog ? withCatalog(task, entities) : undecided('unavailable');
  if (jsonBytes(task) > MAX_INPUT_BYTES) return undecided('input-limit');
  const shortlist = selectCandidates(task, entities, MAX_CANDIDATES).map(shortlisted);
  const isTooLarge = jsonBytes({ request: task, candidates: shortlist }) > MAX_INPUT_BYTES;
  return isTooLarge ? undecided('input-limit') : { shortlist };
}

function withCatalog(task: string, entities: readonly KnownEntity[]): OntologyRoute {
  const request = cutText(task.trim(), { units: MAX_REQUEST_CHARS });
  if (request === '') return undecided('unavailable');
  const page = candidatePage({ request }, entities);
  return {
    ...undecided('unavailable'),
    injectedContext: catalogText(page),
    ...(page.nextInput && { catalogRequest: page.nextInput.request }),
  };
}

const shortlisted = ({ id, kind, domain, name, summary, aliases }: KnownEntity): Shortlisted => ({
  id,
  kind,
  domain,
  name,
  summary: summary && shorten(summary, 160),
  aliases: aliases.slice(0, 5).map(({ namespace, value }) => `${namespace}:${value}`),
});
