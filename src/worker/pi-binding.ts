import { register } from 'node:module';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Runs in the loader, so it is a text of its own. */
const hooks = `
  let root;
  export const initialize = (data) => { root = data; };
  export const resolve = (specifier, context, next) =>
    next(specifier, specifier.startsWith('@ulmira/pi-') ? { ...context, parentURL: root } : context);
`;

/**
 * From now on every import of the agent runtime finds the version that is installed in this folder. Everything that was
 * imported before stays as it is.
 */
export function bindPiRuntime(root: string): void {
  const data = pathToFileURL(join(root, 'package.json')).href;
  register(`data:text/javascript,${encodeURIComponent(hooks)}`, { parentURL: import.meta.url, data });
}
