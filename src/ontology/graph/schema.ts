/*
 * Answers with the kinds, predicates and data categories of the graph, and on request registers
 * new ones first. Built-in definitions cannot be replaced, and a predicate may name only kinds
 * that are known. The answer is read after the writing, so it already contains what was just
 * registered, and is shortened to fit a reply.
 */
import type { OntologySchemaInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { SchemaDescriptionSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { OntologyError } from '../ontology-error.js';
import { dataCategories } from './data-categories.js';
import { shortenSchema } from './schema-shortening.js';
import { checkNoSecrets } from './text-checks.js';
import { getKindDef, getPredicateDef, listKinds, listPredicates, writeKind, writePredicate } from './vocabulary.js';

type Registration = Extract<OntologySchemaInputSchema, { action: 'register' }>;

/** Tells what the graph can hold and does hold, after it has learned what is registered. */
export function schema(database: Database, input: OntologySchemaInputSchema): SchemaDescriptionSchema {
  if (input.action === 'register') register(database, input);
  // A registration is answered with the whole vocabulary, not just one domain.
  const domain = input.action === 'inspect' ? input.domain : undefined;
  return shortenSchema({
    entityKinds: listKinds(database, domain),
    predicates: listPredicates(database, domain),
    dataCategories: dataCategories(database, domain),
  });
}

/** Call it within a transaction. */
function register(database: Database, input: Registration): void {
  checkNoSecrets(input);
  // Kinds are written before the predicates are checked, so a predicate may name a kind from the
  // same call. A later violation comes after some writes, which is why the transaction has to undo
  // them.
  for (const definition of input.entityKinds) {
    if (getKindDef(database, definition.kind)?.builtin) {
      violate(`Cannot overwrite built-in entity kind '${definition.kind}'.`);
    }
    writeKind(database, { ...definition, builtin: false });
  }
  for (const definition of input.predicates) {
    const { predicate, allowedFromKinds, allowedToKinds } = definition;
    if (getPredicateDef(database, predicate)?.builtin) violate(`Cannot overwrite built-in predicate '${predicate}'.`);
    // Empty lists name no kind and so pass.
    const unknown = [...allowedFromKinds, ...allowedToKinds].find((kind) => !getKindDef(database, kind));
    if (unknown !== undefined) {
      violate(`Predicate '${predicate}' references unregistered entity kind '${unknown}'.`);
    }
    writePredicate(database, { ...definition, builtin: false });
  }
}

function violate(reason: string): never {
  throw new OntologyError('ONTOLOGY_SCHEMA_VIOLATION', reason);
}
