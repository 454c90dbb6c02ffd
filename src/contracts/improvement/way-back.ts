const GO_BACK = 'Apply this to go back, the newest of them first.';

/** What a suggestion says that leads back to an agent as it was. Without a name, the agent has changed itself. */
export const wayBackSummary = (by: string | null): string =>
  `The Agent as it was before ${by === null ? 'it changed itself' : `“${by}” changed it`}. ${GO_BACK}`;

/** Who had changed the agent, when a summary is one of `wayBackSummary`. */
export function wayBackFrom(summary: string): { readonly by: string | null } | undefined {
  if (summary === wayBackSummary(null)) return { by: null };
  const [, by] = /^The Agent as it was before “(.*)” changed it\. /s.exec(summary) ?? [];
  return by !== undefined && summary === wayBackSummary(by) ? { by } : undefined;
}
