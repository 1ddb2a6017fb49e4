import type { Plugin } from 'vite';

/** Writes into the page which scripts each further world needs beyond the engine's, by the name of its folder. */
export function listWorldScripts(): Plugin {
  return {
    name: 'list-world-scripts',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {} }) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
        const chunkOf = (file: string) => chunks.find(({ fileName }) => fileName === file)!;
        const withImports = (file: string): Set<string> => {
          const files = new Set([file]);
          for (const found of files) for (const imported of chunkOf(found).imports) files.add(imported);
          return files;
        };
        const engine = chunks.find(({ name }) => name === 'engine')!;
        const loaded = withImports(engine.fileName);
        const worlds = engine.dynamicImports.map((file) => [
          chunkOf(file).name,
          [...withImports(file)].filter((script) => !loaded.has(script)),
        ]);
        const attrs = { id: 'world-scripts', type: 'application/json' };
        return [{ tag: 'script', attrs, children: JSON.stringify(Object.fromEntries(worlds)), injectTo: 'head' }];
      },
    },
  };
}
