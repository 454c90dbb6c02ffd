// Lets the threads that tests start run from the sources as they stand. Loaded into each thread by vitest.config.ts.
import { existsSync } from 'node:fs';
import module, { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import { isMainThread, parentPort } from 'node:worker_threads';

/** Newer versions of Node warn of `register`, which is the only way in Node 20. */
export const useSources = () =>
  module.registerHooks ? module.registerHooks({ resolve, load }) : module.register(import.meta.url);

if (!isMainThread && parentPort) useSources();

export function resolve(specifier, context, next) {
  const source = specifier.replace(/\.js$/, '.ts');
  const isSource = specifier.startsWith('file:') && source !== specifier && existsSync(fileURLToPath(source));
  return isSource ? { url: source, shortCircuit: true } : next(specifier, context);
}

export function load(url, context, next) {
  if (!url.endsWith('.ts')) return next(url, context);
  const { buildSync } = createRequire(import.meta.url)('esbuild');
  const { outputFiles } = buildSync({
    entryPoints: [fileURLToPath(url)],
    bundle: true,
    write: false,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'error',
  });
  return { format: 'module', source: outputFiles[0].text, shortCircuit: true };
}
