import { getUiText } from './locale.js';

export type Values = Readonly<Record<string, string | number | boolean | null | undefined>>;

/**
 * The text to show for an English one, which is also its key. Values fill its {placeholders}; one without a value
 * stays as it is written.
 */
export function t(text: string, values?: Values): string {
  const template = getUiText(text);
  if (!values) return template;
  return template.replace(/\{([A-Za-z0-9_]+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? placeholder) : placeholder,
  );
}

/** Marks an English text that is kept in a table and goes through `t` when it is shown. */
export const phrase = <Text extends string>(english: Text): Text => english;
