import { worldProfile } from '../../../../src/catalogues/maps';
import {
  captureOriginalWorld,
  type OriginalWorldSource,
} from '../../../../src/engine/flat-world/capture/original-world-capture';

/** Two cells by one: heights 0 to 5, and a colour of its own for each of the four faces. */
export const smallGround = {
  segments: 2,
  depthSegments: 1,
  heights: [0, 1, 2, 3, 4, 5],
  faceColors: [0, 0, 0, 0.25, 0, 0, 0.5, 0, 0, 0.75, 0, 0],
};

export function captureSmallMap(source: Partial<OriginalWorldSource> = {}) {
  return captureOriginalWorld({ ...smallGround, profile: worldProfile('wide'), seed: 7, spawn: {}, ...source });
}
