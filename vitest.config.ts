import { defineConfig } from 'vitest/config';

const conditions = ['ulmira-source', 'module', 'node', 'import', 'default'];

export default defineConfig({
  resolve: { conditions },
  ssr: { resolve: { conditions, externalConditions: conditions } },
  test: {
    include: ['{src,packages,tests}/**/*.test.{ts,tsx}'],
    exclude: ['**/node_modules/**', '**/dist/**'],
    pool: 'forks',
    setupFiles: ['tests/kit/patience.ts'],
    // These only end what hangs: a busy computer must not fail a test.
    testTimeout: 120_000,
    hookTimeout: 120_000,
  },
});
