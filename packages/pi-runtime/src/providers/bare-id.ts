/** An id without the maker in front and without a variant behind: "anthropic/claude-opus-4.5:batch" → "claude-opus-4.5". */
export const bareId = (id: string): string =>
  id
    .slice(id.lastIndexOf('/') + 1)
    .replace(/:.*/, '')
    .toLowerCase();
