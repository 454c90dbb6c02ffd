/** Positive when `left` is the newer one. */
export function compareVersions(left: string, right: string): number {
  const others = right.split('.').map(Number);
  const differences = left.split('.').map((number, place) => Number(number) - (others[place] ?? 0));
  return differences.find((difference) => difference !== 0) ?? 0;
}
