import module from 'node:module';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

type Next = (specifier: string, context: object) => unknown;
type Resolve = (specifier: string, context: object, next: Next) => unknown;

/** Node 20 lacks this. Later versions warn of `register`, which starts a thread of its own for the loader. */
const { registerHooks } = module as { registerHooks?: (hooks: { resolve: Resolve }) => void };

/** The thread of `register` gets this as a text, so it uses nothing else of this module. */
const runtimeFrom =
  (parentURL: string): Resolve =>
  (specifier, context, next) =>
    next(specifier, specifier.startsWith('@ulmira/pi-') ? { ...context, parentURL } : context);

/**
 * From now on every import of the agent runtime finds the version that is installed in this folder. Everything that was
 * imported before stays as it is.
 */
export function bindPiRuntime(root: string): void {
  const place = pathToFileURL(join(root, 'package.json')).href;
  if (registerHooks) registerHooks({ resolve: runtimeFrom(place) });
  else {
    const hooks = `export const resolve = (${runtimeFrom})(${JSON.stringify(place)});`;
    module.register(`data:text/javascript,${encodeURIComponent(hooks)}`);
  }
}
