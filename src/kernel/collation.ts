const collator = new Intl.Collator('en');

/**
 * The one order of texts in this system, for `sort`. It is the same on every computer, whatever its language, so that
 * digests over sorted names agree. Only equal texts compare as equal.
 */
export const compareTexts = (left: string, right: string): number =>
  collator.compare(left, right) || compareUnits(left, right);

/** The order of a plain `sort()`, which goes by UTF-16 units. */
export const compareUnits = (left: string, right: string): number => Number(left > right) - Number(left < right);
