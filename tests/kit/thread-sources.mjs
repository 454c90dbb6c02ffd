// Lets the threads that tests start run from the sources as they stand. Loaded into each thread by vitest.config.ts.
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import module, { createRequire } from 'node:module';
import { join } from 'node:path';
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
  return url.endsWith('.ts') ? { format: 'module', source: built(url), shortCircuit: true } : next(url, context);
}

/** A run of all tests starts hundreds of threads from the same few sources, and has a folder to keep what it has built. */
function built(url) {
  const { ULMIRA_BUILT } = process.env;
  if (!ULMIRA_BUILT) return build(url);
  const place = join(ULMIRA_BUILT, createHash('sha256').update(url).digest('hex'));
  if (!existsSync(place)) {
    const staged = `${place}.${process.pid}.${performance.now()}`;
    writeFileSync(staged, build(url));
    renameSync(staged, place);
  }
  return readFileSync(place, 'utf8');
}

function build(url) {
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
  return outputFiles[0].text;
}
