// Lets the threads that tests start run from the sources as they stand. Loaded into each thread by vitest.config.ts.
import { existsSync } from 'node:fs';
import { register } from 'node:module';
import { fileURLToPath } from 'node:url';
import { isMainThread, parentPort } from 'node:worker_threads';

if (!isMainThread && parentPort) register(import.meta.url);

export async function resolve(specifier, context, next) {
  const source = specifier.replace(/\.js$/, '.ts');
  const isSource = specifier.startsWith('file:') && source !== specifier && existsSync(fileURLToPath(source));
  return isSource ? { url: source, shortCircuit: true } : next(specifier, context);
}

export async function load(url, context, next) {
  if (!url.endsWith('.ts')) return next(url, context);
  const { build } = await import('esbuild');
  const { outputFiles } = await build({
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
