/** The first `points` characters, of which one may take two units. */
export const clip = (text: string, points: number): string =>
  text.length <= points
    ? text
    : Array.from(text.slice(0, 2 * points))
        .slice(0, points)
        .join('');

export const clipValues = (values: Readonly<Record<string, string>>, points: number): Record<string, string> =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, clip(value, points)]));
