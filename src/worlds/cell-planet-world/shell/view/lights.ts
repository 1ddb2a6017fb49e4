import { AmbientLight } from 'three';
import { type CellLightRig, createCellLighting } from '../../../cell-creatures';
import type { BarePlanet } from '../../surface/bare-planet';

/** Of the sun's shadows round the point in view, and along its rays, m. */
const SHADOW = { range: 48, depth: 360 };

/** The cell's lights; on the compact planet they are those of a bright day. */
export function lightPlanet({ scene, terrain }: BarePlanet): CellLightRig {
  const rig = createCellLighting(scene, { range: SHADOW.range });
  const { sun, hemi, rim } = rig;
  sun.shadow.camera.far = SHADOW.depth;
  sun.shadow.camera.updateProjectionMatrix();
  sun.shadow.normalBias = 0.015;
  if (!terrain.compact) return rig;
  sun.color.setHex(0xfff3dc);
  sun.intensity = 2;
  hemi.color.setHex(0xd1e5f4);
  hemi.groundColor.setHex(0x515c47);
  rim.intensity = 0.7;
  scene.add(new AmbientLight(0xe0e5d5, 0.68));
  return rig;
}
