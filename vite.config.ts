import { defineConfig } from 'vite';
import { scriptOf } from './tools/scripts-of-the-build.ts';

export default defineConfig({
  base: './',
  appType: 'mpa',
  build: {
    target: 'es2022',
    chunkSizeWarningLimit: 1500,
    modulePreload: { polyfill: false },
    rolldownOptions: {
      output: {
        codeSplitting: {
          includeDependenciesRecursively: false,
          groups: [{ name: scriptOf, debugName: 'one script per room' }],
        },
      },
    },
  },
});
