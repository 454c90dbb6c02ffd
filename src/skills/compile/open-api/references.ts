import { refuseLargeSkill } from '../../limits.js';
import { field, type Mapping, textField } from './fields.js';

const MAX_DEPTH = 6;

/** What the pages of a description are made from, with notes of what the current one leaves out. */
export class OpenApiReading {
  gaps: string[] = [];
  #written = 0;

  constructor(readonly specification: Mapping) {}

  /** Schemas that contain each other unfold into more text than any skill may hold; better stop on the way. */
  count(characters: number): void {
    this.#written += characters;
    refuseLargeSkill(this.#written);
  }

  line(text: string): string {
    this.count(text.length);
    return text;
  }

  gap(text: string): void {
    this.gaps.push(this.line(text));
  }
}

/** What a reference within the description stands for; everything else as it is. Other documents are never fetched. */
export function resolveOpenApiRef(reading: OpenApiReading, value: unknown, label: string, depth = 0): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (depth > MAX_DEPTH) {
    reading.gap(`Reference resolution depth > ${MAX_DEPTH} truncated at ${label}`);
    return value;
  }
  const reference = textField(value, '$ref');
  if (reference === undefined) return value;
  if (isExternal(reference)) {
    reading.gap(`External $ref not fetched at ${label}: ${reference}`);
    return value;
  }
  let target: unknown = reading.specification;
  for (const part of reference.slice(2).split('/')) {
    target = field(target, part.replaceAll('~1', '/').replaceAll('~0', '~'));
    if (target === undefined) {
      reading.gap(`Unresolved internal $ref at ${label}: ${reference}`);
      return value;
    }
  }
  return resolveOpenApiRef(reading, target, label, depth + 1);
}

export const isExternal = (reference: string): boolean => !reference.startsWith('#/');
