import type { ArcadeGlobeWorld } from '../../../../src/worlds/arcade-globe-world';
import { SourceGlobeContent } from '../../../../src/worlds/arcade-globe-world/content/source-globe-content';

export function contentOf({ content }: ArcadeGlobeWorld): SourceGlobeContent {
  if (!(content instanceof SourceGlobeContent)) throw new Error('This globe was not built from a map');
  return content;
}
