import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin, runnerImport } from 'vite';

/** A module `*.facts.ts` works out values while the page is built, which gets the values alone. */
const facts: Plugin = {
  name: 'facts',
  enforce: 'pre',
  async load(id) {
    if (!id.endsWith('.facts.ts')) return undefined;
    const { module } = await runnerImport<object>(id);
    const values = Object.entries(module).map(
      ([name, value]) => `export const ${name} = JSON.parse(${JSON.stringify(JSON.stringify(value))});`,
    );
    return values.join('\n');
  },
};

/** The first frame waits for its styles, so they come with the page itself. */
const stylesInPage: Plugin = {
  name: 'styles-in-page',
  transformIndexHtml: {
    order: 'post',
    handler: (html, { bundle = {} }) =>
      html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, (link, file) => {
        const sheet = bundle[file];
        if (sheet?.type !== 'asset') return link;
        // Screens that load later look for the link, and would load the file again.
        return `<style>${sheet.source}</style>${link.replace('>', ' disabled>')}`;
      }),
  },
};

const ofPackages = (names: string) => new RegExp(`[\\\\/]node_modules[\\\\/](?:${names})[\\\\/]`);

/** What nearly every start needs comes in a few files instead of fifty: the host answers for each. */
const firstScreen = [
  // The browser compiles files at the same time, so the first script comes in parts of a like size.
  { name: 'react', test: ofPackages('react|react-dom|scheduler'), priority: 2 },
  { name: 'kit', test: ofPackages('(?:@radix-ui|@floating-ui)[^]*'), tags: ['$initial' as const], priority: 2 },
  { name: 'schemas', test: ofPackages('zod'), priority: 2 },
  { name: 'start', tags: ['$initial' as const], priority: 1 },
  {
    name: 'chat',
    test: /src[\\/]page[\\/](chat[\\/](ask-chat|favorites[\\/]favorites-shortcut)|shell[\\/]failed-dialog)\./,
  },
];

export default defineConfig(({ mode }) => {
  process.env.NODE_ENV = mode; // else a build that a test starts would give users React's slow half, made for developers
  return {
    root: import.meta.dirname,
    plugins: [facts, react(), tailwindcss(), stylesInPage],
    build: {
      outDir: '../../dist/page',
      emptyOutDir: true,
      target: 'chrome125', // the colours need `light-dark()` as it is written
      assetsInlineLimit: 0, // the content policy refuses fonts from `data:` addresses
      rolldownOptions: { output: { codeSplitting: { groups: firstScreen } } },
    },
  };
});
