/** Nothing for what is no JSON: files can end or break anywhere when a process is killed. */
export function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
