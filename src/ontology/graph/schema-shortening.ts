/*
 * Cuts the description of the vocabulary down in stages until it fits a reply. Details go first:
 * descriptions, samples and allowed kinds shrink from stage to stage while every kind and
 * predicate stays listed. Only when all stages are used up are whole entries dropped from the ends
 * of the lists.
 */
import type { SchemaDescriptionSchema } from '../../contracts/ontology/ontology-records.js';
import { cutText } from '../../kernel/text.js';
import { dropLast, excessOf, fitsReply, shorten } from './fitting.js';

type Kind = SchemaDescriptionSchema['entityKinds'][number];
type Predicate = SchemaDescriptionSchema['predicates'][number];
type Category = SchemaDescriptionSchema['dataCategories'][number];

interface Stage {
  readonly kind: (kind: Kind) => Kind;
  readonly predicate: (predicate: Predicate) => Predicate;
  readonly category: (category: Category) => Category;
}

const withAllowed = (predicate: Predicate, count: number): Predicate => ({
  ...predicate,
  allowedFromKinds: predicate.allowedFromKinds.slice(0, count),
  allowedToKinds: predicate.allowedToKinds.slice(0, count),
});
/**
 * Gives back only the new populatedKinds, not the category, so the caller has to put the list in
 * its place.
 */
const withSamples = (category: Category, samplesOf: (names: readonly string[]) => string[]) =>
  category.populatedKinds.map((kind) => ({ ...kind, sampleNames: samplesOf(kind.sampleNames) }));
const withDescription = <Entry extends Kind | Predicate>(entry: Entry, units: number): Entry => ({
  ...entry,
  description: cutText(entry.description, { units }),
});

/** Each goes on from what the one before it has left. */
const stages: readonly Stage[] = [
  {
    kind: (kind) => ({ ...kind, description: shorten(kind.description, 32) }),
    predicate: (predicate) => ({ ...predicate, description: shorten(predicate.description, 32) }),
    category: (category) => ({
      ...category,
      populatedKinds: withSamples(category, (names) => names.slice(0, 1).map((name) => shorten(name, 40))),
      standardEventTypes: category.standardEventTypes.slice(0, 5),
    }),
  },
  {
    kind: (kind) => kind,
    predicate: (predicate) => withAllowed(predicate, 3),
    category: (category) => ({
      ...category,
      populatedKinds: withSamples(category, () => []),
      standardEventTypes: category.standardEventTypes.slice(0, 3),
    }),
  },
  {
    kind: (kind) => ({ ...withDescription(kind, 10), requiredAttributes: kind.requiredAttributes.slice(0, 3) }),
    predicate: (predicate) => withAllowed(withDescription(predicate, 10), 2),
    category: (category) => ({
      ...category,
      availableKinds: category.availableKinds.slice(0, 8),
      populatedKinds: category.populatedKinds.slice(0, 8),
      standardEventTypes: [],
      observedEvents: category.observedEvents.slice(0, 3),
    }),
  },
  {
    kind: (kind) => ({ ...withDescription(kind, 0), requiredAttributes: kind.requiredAttributes.slice(0, 1) }),
    predicate: (predicate) => withAllowed(withDescription(predicate, 0), 0),
    // standardEventTypes needs no mention: the stage before has emptied it, and the spread carries
    // that on.
    category: (category) => ({
      ...category,
      availableKinds: category.availableKinds.slice(0, 4),
      populatedKinds: category.populatedKinds.slice(0, 4),
      observedEvents: [],
    }),
  },
];

const ALWAYS_LISTED = 5;

/** Makes the description of a large vocabulary fit into a reply, step by step. */
export function shortenSchema(whole: SchemaDescriptionSchema): SchemaDescriptionSchema {
  let left = whole;
  for (const { kind, predicate, category } of stages) {
    // Checked before each stage, so a small vocabulary comes back untouched and no more is cut
    // than the stages need.
    if (fitsReply(left)) return left;
    left = {
      entityKinds: left.entityKinds.map(kind),
      predicates: left.predicates.map(predicate),
      dataCategories: left.dataCategories.map(category),
    };
  }
  // These lists are copies made by the stages, so dropping entries from them changes `left` but
  // not `whole`.
  const { entityKinds, predicates } = left;
  for (let excess = excessOf(left); excess > 0; ) {
    // One entry goes per round, from the longer list, and from the predicates on a tie. With 7
    // kinds and 6 predicates a kind goes first, then a predicate, then a kind again. Once the
    // longer list is down to five, the loop ends.
    const longer = predicates.length >= entityKinds.length ? predicates : entityKinds;
    if (longer.length <= ALWAYS_LISTED) break;
    excess = dropLast(longer, excess, longer.length - 1);
  }
  return left;
}
