import { join } from 'node:path';

/** The one workspace in which all these folders of agents lay; undefined when there are several, or none. */
export function formerWorkspace(agentFolders: readonly string[]): string | undefined {
  const roots = new Set(agentFolders.map((folder) => /^(.+)[\\/]agents[\\/][^\\/]+$/s.exec(folder)?.[1]));
  return roots.size === 1 ? [...roots][0] : undefined;
}

/** Where a path is now that lay in a folder which has been moved, copied or restored, perhaps on another system. */
export function movedPath(path: string, from: string, to: string): string {
  if (path === from) return to;
  const separator = from.startsWith('/') ? '/' : '\\';
  return path.startsWith(from + separator) ? join(to, ...path.slice(from.length + 1).split(separator)) : path;
}

/** `movedPath` for all paths that a value holds. Its other texts stay as they are. */
export function movedPaths<Value>(value: Value, from: string, to: string): Value;
export function movedPaths(value: unknown, from: string, to: string): unknown {
  if (typeof value === 'string') return movedPath(value, from, to);
  if (Array.isArray(value)) return value.map((each) => movedPaths(each, from, to));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, movedPaths(each, from, to)]));
}

/** Where a path is now when only the name of the moved folder is known: it is the last one of that name on the way. */
export function placeIn(folder: string, name: string, path: string): string {
  const parts = path.split(/[\\/]/);
  const index = parts.lastIndexOf(name);
  return index < 0 ? path : join(folder, ...parts.slice(index + 1));
}
