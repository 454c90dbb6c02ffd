/** What is wrong with the arguments, in the words that the user reads. */
export class ArgumentError extends Error {}

export interface Options {
  readonly positional: readonly string[];
  /** In the order in which they were given. */
  readonly values: ReadonlyMap<string, string>;
}

export function readOptions(args: readonly string[], allowed: readonly string[]): Options {
  const positional: string[] = [];
  const values = new Map<string, string>();
  const rest = [...args];
  for (let option = rest.shift(); option !== undefined; option = rest.shift()) {
    if (!option.startsWith('--')) {
      positional.push(option);
      continue;
    }
    if (!allowed.includes(option) || values.has(option)) {
      throw new ArgumentError('Unknown or repeated option. Consult the operation help.');
    }
    const value = option === '--stdin' ? '' : rest.shift();
    if (value === undefined || value.startsWith('--')) throw new ArgumentError(`Missing value: ${option}`);
    values.set(option, value);
  }
  return { positional, values };
}
