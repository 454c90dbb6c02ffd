import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig(({ mode }) => {
  process.env.NODE_ENV = mode; // else a build that a test starts would give users React's slow half, made for developers
  return {
    root: import.meta.dirname,
    plugins: [react(), tailwindcss()],
    build: {
      outDir: '../../dist/page',
      emptyOutDir: true,
      target: 'chrome125', // the colours need `light-dark()` as it is written
      assetsInlineLimit: 0, // the content policy refuses fonts from `data:` addresses
    },
  };
});
