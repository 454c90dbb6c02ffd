import {
  CORE_ENTITY_KINDS,
  CORE_PREDICATES,
  type EntityKindDefinitionSchema,
  type OntologyDomainSchema,
  type PredicateDefinitionSchema,
} from '../../contracts/ontology/ontology-vocabulary.js';
import type { Database } from '../../kernel/database/database.js';

export type KindDefinition = EntityKindDefinitionSchema & { builtin: boolean };
export type PredicateDefinition = PredicateDefinitionSchema & { builtin: boolean };

interface KindRow {
  readonly kind: string;
  readonly domain: OntologyDomainSchema;
  readonly description: string;
  readonly required_attributes_json: string;
  readonly builtin: number;
}
interface PredicateRow {
  readonly predicate: string;
  readonly domain: OntologyDomainSchema;
  readonly description: string;
  readonly allowed_from_json: string;
  readonly allowed_to_json: string;
  readonly builtin: number;
}

const kindOf = ({ required_attributes_json: required, builtin, ...row }: KindRow): KindDefinition => ({
  ...row,
  requiredAttributes: JSON.parse(required),
  builtin: builtin === 1,
});
const predicateOf = ({ allowed_from_json: from, allowed_to_json: to, builtin, ...row }: PredicateRow) => ({
  ...row,
  allowedFromKinds: JSON.parse(from),
  allowedToKinds: JSON.parse(to),
  builtin: builtin === 1,
});

export function getKindDef(database: Database, kind: string): KindDefinition | null {
  const row = database.get<KindRow>('SELECT * FROM ontology_kinds WHERE kind = ?', kind);
  return row ? kindOf(row) : null;
}

export function getPredicateDef(database: Database, predicate: string): PredicateDefinition | null {
  const row = database.get<PredicateRow>('SELECT * FROM ontology_predicates WHERE predicate = ?', predicate);
  return row ? predicateOf(row) : null;
}

/** Of one domain, those built in come first; otherwise each domain's stand together. */
const order = (domain: OntologyDomainSchema | undefined) =>
  domain ? 'WHERE domain = ? ORDER BY builtin DESC' : 'ORDER BY domain';
const filter = (domain: OntologyDomainSchema | undefined) => (domain ? [domain] : []);

export const listKinds = (database: Database, domain?: OntologyDomainSchema): KindDefinition[] =>
  database.all<KindRow>(`SELECT * FROM ontology_kinds ${order(domain)}, kind`, ...filter(domain)).map(kindOf);

export const listPredicates = (database: Database, domain?: OntologyDomainSchema): PredicateDefinition[] =>
  database
    .all<PredicateRow>(`SELECT * FROM ontology_predicates ${order(domain)}, predicate`, ...filter(domain))
    .map(predicateOf);

/** A row that says the same already is not written: most openings change nothing. */
export function writeKind(database: Database, definition: KindDefinition): void {
  const { kind, domain, description, requiredAttributes, builtin } = definition;
  database.run(
    `INSERT INTO ontology_kinds VALUES (?, ?, ?, ?, ?) ON CONFLICT (kind) DO UPDATE
     SET domain = excluded.domain, description = excluded.description,
       required_attributes_json = excluded.required_attributes_json, builtin = excluded.builtin
     WHERE (domain, description, required_attributes_json, builtin)
       IS NOT (excluded.domain, excluded.description, excluded.required_attributes_json, excluded.builtin)`,
    ...[kind, domain, description, JSON.stringify(requiredAttributes), Number(builtin)],
  );
}

export function writePredicate(database: Database, definition: PredicateDefinition): void {
  const { predicate, domain, description, allowedFromKinds, allowedToKinds, builtin } = definition;
  database.run(
    `INSERT INTO ontology_predicates VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT (predicate) DO UPDATE
     SET domain = excluded.domain, description = excluded.description,
       allowed_from_json = excluded.allowed_from_json, allowed_to_json = excluded.allowed_to_json, builtin = excluded.builtin
     WHERE (domain, description, allowed_from_json, allowed_to_json, builtin)
       IS NOT (excluded.domain, excluded.description, excluded.allowed_from_json, excluded.allowed_to_json, excluded.builtin)`,
    ...[
      predicate,
      domain,
      description,
      JSON.stringify(allowedFromKinds),
      JSON.stringify(allowedToKinds),
      Number(builtin),
    ],
  );
}

/** What is built in counts as it is now, whatever the file says of it. */
export function seedVocabulary(database: Database): void {
  database.transaction(() => {
    for (const kind of CORE_ENTITY_KINDS) writeKind(database, { ...kind, builtin: true });
    for (const predicate of CORE_PREDICATES) writePredicate(database, { ...predicate, builtin: true });
  });
}
