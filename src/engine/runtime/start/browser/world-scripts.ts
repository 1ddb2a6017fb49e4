import type { WorldLoaders } from '../../layers/world-loaders';

/**
 * Many browsers remember a failed import until the page is reloaded, so one lost connection would shut a world for the
 * rest of the run. A plain fetch may fail and be tried again: a world is imported only when all its scripts have come.
 */
export function fetchingFirst(loaders: WorldLoaders, painted: () => Promise<void>): WorldLoaders {
  // The name of the coming world must be on the screen before its construction holds the page.
  const ready = (folder: string) => Promise.all([fetchScripts(folder), painted()]);
  return {
    cell: (context) => ready('cell-world').then(() => loaders.cell(context)),
    planet: (context) => ready('cell-planet-world').then(() => loaders.planet(context)),
    globe: (context) => ready('arcade-globe-world').then(() => loaders.globe(context)),
    lower: (context) => ready('underworld').then(() => loaders.lower(context)),
    apocalypse: (context, places) => fetchScripts('surface-apocalypse').then(() => loaders.apocalypse(context, places)),
  };
}

async function fetchScripts(folder: string): Promise<void> {
  // The build writes the list into the page; the development server has none.
  const list = document.getElementById('world-scripts')?.textContent ?? '{}';
  const scripts: Partial<Record<string, string[]>> = JSON.parse(list);
  await Promise.all((scripts[folder] ?? []).map(fetchIntoCache));
}

async function fetchIntoCache(path: string): Promise<void> {
  const response = await fetch(new URL(path, document.baseURI));
  if (!response.ok) throw new Error(`${path}: ${response.status}`);
  await response.arrayBuffer();
}
