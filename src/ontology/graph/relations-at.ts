import type { OntologyTraverseInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { KnownRelation, KnownRelations, RelatedThing } from './known-relations.js';

export interface Steps extends Pick<OntologyTraverseInputSchema, 'direction' | 'predicates' | 'maxDepth'> {
  /** Relations that are valid at another moment count too. */
  readonly includeExpired: boolean;
  /** Leaves out what the knowledge base says of other things, unless certain predicates are asked for. */
  readonly excludeKnowledgeEdges: boolean;
}

let visits = 0;

/** Tells what is related to what at one moment. */
export class RelationsAt {
  readonly #moment: number;

  constructor(
    private readonly known: KnownRelations,
    moment: string,
  ) {
    this.#moment = Date.parse(moment);
  }

  /** Goes one step further from all things at a time. Gives all in the order met. */
  expand(startId: string, { direction, predicates = [], maxDepth, includeExpired, excludeKnowledgeEdges }: Steps) {
    const asked = new Set(predicates);
    const isFollowed = (relation: KnownRelation, thing: RelatedThing) =>
      (direction === 'both' || thing === (direction === 'outbound' ? relation.from : relation.to)) &&
      (asked.size > 0 ? asked.has(relation.predicate) : !(excludeKnowledgeEdges && relation.isKnowledge)) &&
      (includeExpired || this.#isValid(relation));
    const visit = ++visits;
    const start = this.known.at(startId);
    start.visit = visit;
    const reached = [start];
    const crossed: { relation: KnownRelation; depth: number }[] = [];
    for (let depth = 1, begun = 0; depth <= maxDepth && begun < reached.length; depth++) {
      this.known.complete(reached.slice(begun));
      for (const end = reached.length; begun < end; begun++) {
        const thing = reached[begun] as RelatedThing;
        for (const relation of thing.relations) {
          if (!isFollowed(relation, thing)) continue;
          if (relation.visit !== visit) crossed.push({ relation, depth });
          relation.visit = visit;
          const neighbour = relation.from === thing ? relation.to : relation.from;
          if (neighbour.visit !== visit) reached.push(neighbour);
          neighbour.visit = visit;
        }
      }
    }
    this.known.complete(reached);
    return { reached, crossed, isReached: (thing: RelatedThing) => thing.visit === visit };
  }

  /** Whether something newer has taken the place of a thing. */
  isSuperseded = ({ knowledge }: RelatedThing): boolean =>
    knowledge.some((relation) => relation.predicate === 'SUPERSEDES' && this.#isValid(relation));

  /** What the knowledge base says of these things, in their order; nothing twice. */
  applicableTo(things: readonly RelatedThing[]): KnownRelation[] {
    const said = things.flatMap(({ knowledge }) =>
      knowledge.filter(
        (relation) => relation.isKnowledge && relation.predicate !== 'SUPERSEDES' && this.#isValid(relation),
      ),
    );
    this.known.complete(said.map(({ from }) => from));
    const current = said.filter(({ from }) => !this.isSuperseded(from));
    return [...new Map(current.map((relation) => [keyOf(relation), relation])).values()];
  }

  #isValid({ start, end }: KnownRelation): boolean {
    return start <= this.#moment && this.#moment < end;
  }
}

const keyOf = ({ from, predicate, to }: KnownRelation): string => `${from.id} ${predicate} ${to.id}`;
