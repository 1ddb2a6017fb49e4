const shippedWithPage = new Set(['math', 'catalogues', 'store', 'models', 'index']);

/** The name of the script that a module ships in; null leaves it to the bundler. */
export function scriptOf(path: string): string | null {
  const moduleId = path.replaceAll('\\', '/');
  if (/\/node_modules\/three\//.test(moduleId)) return 'three';
  if (/\/node_modules\/cannon-es\//.test(moduleId)) return 'engine';
  if (moduleId.includes('vite/preload-helper')) return 'index';
  // The last "src" counts: the project itself may lie in a folder of that name.
  const folder = /.*\/src\/(?:worlds\/)?([^/]+)\//.exec(moduleId)?.[1];
  if (!folder) return null;
  return shippedWithPage.has(folder) ? 'index' : folder;
}
