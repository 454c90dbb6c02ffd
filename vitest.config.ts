import { defineConfig } from 'vitest/config';

const conditions = ['ulmira-source', 'module', 'node'];

export default defineConfig({
  resolve: { conditions },
  ssr: { resolve: { conditions, externalConditions: conditions } },
  test: {
    include: ['{src,packages,tests}/**/*.test.{ts,tsx}'],
    exclude: ['**/node_modules/**', '**/dist/**'],
    pool: 'forks',
    setupFiles: ['tests/kit/patience.ts'],
    execArgv: ['--import', new URL('tests/kit/thread-sources.mjs', import.meta.url).href],
    // These only end what hangs: a busy computer must not fail a test.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    // Real browsers and killed processes are sometimes unlucky; what is broken fails twice. Developers see the first failure.
    retry: process.env.CI ? 1 : 0,
  },
});
