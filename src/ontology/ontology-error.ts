import { CodedError } from '../kernel/errors.js';

export type OntologyFailure =
  | 'ONTOLOGY_INVALID_INPUT'
  | 'ONTOLOGY_SCHEMA_VIOLATION'
  | 'ONTOLOGY_ENTITY_NOT_FOUND'
  | 'ONTOLOGY_ALIAS_CONFLICT'
  | 'ONTOLOGY_SECRET_REJECTED';

/** What the graph itself refuses. From its thread it arrives as a `CodedError` with the same code. */
export class OntologyError extends CodedError<OntologyFailure> {}
