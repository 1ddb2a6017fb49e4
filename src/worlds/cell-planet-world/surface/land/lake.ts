import {
  CatmullRomCurve3,
  Color,
  type IUniform,
  type Mesh,
  MeshStandardMaterial,
  type Object3D,
  TubeGeometry,
} from 'three';
import { smoothBetween } from '../../../../math/scalars';
import { addMesh, listOf } from '../../../cell-creatures';
import type { LakeDistrict } from '../../../planet-trajectory';
import type { DistrictGround } from './district-ground';
import { CLEAR, LAND_FINISH, LAYER_ORDER, lakeMaterial, wetShoreMaterial } from './land-materials';

/** With fewer, a shore shows its corners. */
const SHORE_SPOKES = 80;
const SILT = 0x356e64;
const SHALLOWS = { healthy: 0x81c7b5, infected: 0x8bb3a3 };
/** The lines that the waves have left on the beach; m. */
const RIPPLES = { count: 5, points: 33, beyond: 1.2, lift: 0.11, radius: 0.09 };

/** Shells, colliders and the adoption of scenery all pass it by. */
function asLayer(mesh: Mesh, name: string, renderOrder: number): Mesh {
  Object.assign(mesh.userData, { visualOnly: true, projectilePassThrough: true });
  return Object.assign(mesh, { name, renderOrder });
}

/** Gives the water as `mesh`, and the band round it as `wet`; the offsets over the ground are in m. */
export function addLake(group: Object3D, district: LakeDistrict, ground: DistrictGround, time: IUniform<number>) {
  const { layout } = ground;
  const { id, water, normal, position } = district;
  const { surfaceOffset, wetOffset } = water;
  /** The outline is given before the lake's stretch. */
  const shore = (angle: number, beyond = 0): number => {
    const [x, y] = [Math.cos(angle) / water.aspect[0], Math.sin(angle) / water.aspect[1]];
    return (layout.boundary(district, Math.atan2(y, x)) + beyond) / Math.hypot(x, y);
  };

  const band = ground.polarPatch(district, {
    inner: shore,
    outer: (angle) => shore(angle, water.wetWidth),
    offset: wetOffset,
    rings: 5,
    compactSpokes: SHORE_SPOKES,
    color: (share) => new Color(SILT).lerp(new Color(district.color), share ** 2),
    // The beach is not of the district's colour, so the band must fade into it.
    alpha: (share) => 0.4 * (1 - smoothBetween(0, 1, share)),
  });
  const wet = asLayer(addMesh(group, band, wetShoreMaterial()), `wet-shore-${id}`, LAYER_ORDER.wetShore);

  const shallows = new Color(district.kind === 'infected' ? SHALLOWS.infected : SHALLOWS.healthy);
  const sheet = ground.polarPatch(district, {
    outer: shore,
    compactSpokes: SHORE_SPOKES,
    offset: surfaceOffset,
    level: layout.compact ? surfaceOffset : undefined,
    color: (share) => new Color(water.color).lerp(shallows, 0.72 * share ** 5),
    // The sand shows through the shallows.
    alpha: (share) => 1 - 0.45 * share ** 8,
  });
  const mesh = asLayer(addMesh(group, sheet, lakeMaterial(time)), `cytoplasm-${id}`, LAYER_ORDER.water);

  const foam = new MeshStandardMaterial({ ...LAND_FINISH, ...CLEAR, color: 0xb9d7b7, roughness: 0.28, opacity: 0.58 });
  for (let line = 0; line < RIPPLES.count; line++) {
    const points = listOf(RIPPLES.points, (step) => {
      const angle = 2 * Math.PI * (0.197 * line + (0.115 * step) / (RIPPLES.points - 1)) + 0.1 * water.phase;
      const reach = shore(angle) + RIPPLES.beyond;
      return layout.point(district, reach * Math.cos(angle), reach * Math.sin(angle), RIPPLES.lift);
    });
    const tube = new TubeGeometry(new CatmullRomCurve3(points), 50, RIPPLES.radius, 5);
    asLayer(addMesh(group, tube, foam), `shore-ripple-${id}`, LAYER_ORDER.ripples);
  }
  return { id, mesh, wet, normal, position, waterOffset: surfaceOffset, wetOffset };
}
