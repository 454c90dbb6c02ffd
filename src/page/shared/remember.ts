/**
 * What outlives the page, which ends whenever its window is closed, although to the user that only hides it. A closed or
 * full storage remembers nothing. No place for secrets.
 */
export function recall<Value>(key: string): Value | undefined {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null') ?? undefined;
  } catch {
    return undefined; // closed, or nothing that this page has written
  }
}

/** Undefined is forgotten. */
export function remember(key: string, value: unknown): void {
  try {
    if (value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // it lasts as long as the window
  }
}
