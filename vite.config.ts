import { defineConfig } from 'vite';
import { scriptOf } from './tools/scripts-of-the-build.ts';
import { listWorldScripts } from './tools/world-scripts.ts';

export default defineConfig({
  base: './',
  appType: 'mpa',
  plugins: [listWorldScripts()],
  build: {
    target: 'es2022',
    // No script names its map: the build moves them out of what is shipped.
    sourcemap: 'hidden',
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
