import { isRecord } from '../../../contracts/json.js';
export type Mapping = Readonly<Record<string, unknown>>;

/** A field of a document that a stranger wrote: what every object inherits is no part of it. */
export const field = (value: unknown, key: string): unknown =>
  typeof value === 'object' && value !== null && Object.hasOwn(value, key) ? (value as Mapping)[key] : undefined;

export function textField(value: unknown, key: string): string | undefined {
  const found = field(value, key);
  return typeof found === 'string' ? found : undefined;
}

export function mappingField(value: unknown, key: string): Mapping | undefined {
  const found = field(value, key);
  return isRecord(found) ? found : undefined;
}

export function listField(value: unknown, key: string): readonly unknown[] | undefined {
  const found = field(value, key);
  return Array.isArray(found) ? found : undefined;
}

/** Texts as they are, everything else as JSON. */
export const plain = (value: unknown): string => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''));

export const collapse = (text: string): string => text.replace(/\s+/g, ' ');
