/** A skill as its file holds it. */
export const skillText = (name: string, description: string, body: string, triggers: readonly string[] = []): string =>
  [
    '---',
    `name: ${name}`,
    `description: ${description}`,
    ...(triggers.length > 0 ? [`triggers: [${triggers.map((word) => `"${word}"`).join(', ')}]`] : []),
    '---',
    '',
    body,
  ].join('\n');
