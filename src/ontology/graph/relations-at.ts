import type { OntologyTraverseInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { KnownRelation, RelatedThing } from './known-relations.js';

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

  constructor(moment: string) {
    this.#moment = Date.parse(moment);
  }

  /** Goes one step further from all things at a time. Gives all in the order met. */
  expand(start: RelatedThing, { direction, predicates = [], maxDepth, includeExpired, excludeKnowledgeEdges }: Steps) {
    const asked = new Set(predicates);
    const isFollowed = (relation: KnownRelation, thing: RelatedThing) =>
      (direction === 'both' || thing === (direction === 'outbound' ? relation.from : relation.to)) &&
      (asked.size > 0 ? asked.has(relation.predicate) : !(excludeKnowledgeEdges && relation.isKnowledge)) &&
      (includeExpired || this.#isValid(relation));
    const visit = ++visits;
    start.visit = visit;
    const reached = [start];
    const crossed: { relation: KnownRelation; depth: number }[] = [];
    for (let depth = 1, begun = 0; depth <= maxDepth && begun < reached.length; depth++) {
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
    return { reached, crossed, isReached: (thing: RelatedThing) => thing.visit === visit };
  }

  /** Whether something newer has taken the place of a thing. */
  isSuperseded = ({ knowledge }: RelatedThing): boolean =>
    knowledge.some((relation) => relation.predicate === 'SUPERSEDES' && this.#isValid(relation));

  /** What the knowledge base says of these things, in their order; nothing twice. */
  applicableTo(things: readonly RelatedThing[]): KnownRelation[] {
    const found = new Map<string, KnownRelation>();
    for (const { knowledge } of things) {
      for (const relation of knowledge) {
        const { from, predicate, to, isKnowledge } = relation;
        if (!isKnowledge || predicate === 'SUPERSEDES' || !this.#isValid(relation) || this.isSuperseded(from)) continue;
        found.set(`${from.id} ${predicate} ${to.id}`, relation);
      }
    }
    return [...found.values()];
  }

  #isValid({ start, end }: KnownRelation): boolean {
    return start <= this.#moment && this.#moment < end;
  }
}
