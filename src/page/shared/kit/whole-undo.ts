/**
 * As the `ref` of a field for longer texts. React copies into the element whatever is typed, and every such change of the
 * page ends what the browser takes back at once: there would be only one letter for each Ctrl+Z.
 */
export function wholeUndo(field: HTMLTextAreaElement | null): void {
  if (field) Object.defineProperty(field, 'defaultValue', { value: '', writable: true });
}
