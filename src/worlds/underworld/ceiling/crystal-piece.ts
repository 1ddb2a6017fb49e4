import { type BufferGeometry, Mesh, type MeshBasicMaterial, type MeshLambertMaterial, Vector3 } from 'three';
import type { SupportAt } from '../rock/cave-expanse';
import type { CaveSurface } from '../rock/cave-surface';
import { CRYSTAL_STYLES, type CrystalStyle, PRISM_SIDES, prismCorner } from './crystal-prism';
import { ceilingContactAt, ceilingPointAt } from './roof-points';

/** Where a prism hangs from the cluster's anchor, and its size: dx, dz, length, width; m. */
export type CrystalSlot = readonly [number, number, number, number];

export interface CrystalPiece {
  readonly m: Mesh<BufferGeometry, MeshBasicMaterial | MeshLambertMaterial>;
  /** In the world, while it hangs. */
  readonly centre: Vector3;
  /** The roof at its slot, and over its six top corners, as it was seated. */
  readonly mount: Vector3;
  readonly mountSamples: readonly Vector3[];
  hp: number;
  alive: boolean;
  readonly length: number;
  readonly width: number;
  readonly weight: number;
  /** How deep its top corners sit in the rock, at least and at most; m. */
  readonly baseGapMin: number;
  readonly baseGapMax: number;
  /** Its instance among the stalactites. */
  batch?: number;
}

/** In m: room that stays under a tip, the shortest prism, and how deep its top's middle and its corners sit at least. */
const HEADROOM = 7;
const SHORTEST = 3;
const SEAT = 0.06;
const CORNER_SEAT = 0.025;
const DENSITY = 8; // kg/m³

const TIP = new Vector3(0, -1, 0);

/** Seats a prism in the roof; nothing where the sheet ends or the floor is too near. Its mesh is placed in the world. */
export function seatPiece(
  sheet: CaveSurface,
  support: SupportAt,
  anchor: Vector3,
  [dx, dz, longest, width]: CrystalSlot,
  style: CrystalStyle,
  twist: number,
): CrystalPiece | undefined {
  const contact = ceilingContactAt(sheet, anchor.x + dx, anchor.z + dz);
  if (!contact) return undefined;
  const { point: mount, normal } = contact;
  const steepness = Math.max(0.6, -normal.y);
  const length = Math.min(longest, (mount.y - support(mount.x, mount.z, mount.y - 1) - HEADROOM) / steepness);
  if (length < SHORTEST) return undefined;

  const { geometry, material, hp } = CRYSTAL_STYLES[style];
  const m: CrystalPiece['m'] = new Mesh(geometry, material);
  m.scale.set(width, length, width);
  m.quaternion.setFromUnitVectors(TIP, normal);
  m.rotateY(twist);
  m.position.copy(mount).addScaledVector(normal, length / 2 - SEAT);
  m.receiveShadow = true;
  Object.assign(m.userData, { ceilingCrystal: true, ceilingStyle: style, debrisDensity: DENSITY });
  m.updateMatrix();

  const corners = Array.from({ length: PRISM_SIDES }, (_, side) => prismCorner(side).applyMatrix4(m.matrix));
  const mountSamples = corners.flatMap(({ x, z }) => ceilingPointAt(sheet, x, z) ?? []);
  if (mountSamples.length < PRISM_SIDES) return undefined;
  const gaps = corners.map(({ y }, side) => y - mountSamples[side]!.y);
  const push = Math.max(0, (CORNER_SEAT - Math.min(...gaps)) / steepness);
  m.position.addScaledVector(normal, -push);
  return {
    m,
    centre: m.position.clone(),
    mount,
    mountSamples,
    hp,
    alive: true,
    length,
    width,
    weight: length * width ** 2,
    baseGapMin: Math.min(...gaps) - push * normal.y,
    baseGapMax: Math.max(...gaps) - push * normal.y,
  };
}

/** The point of its axis so far from its centre towards its tip, as a share of its length. */
export function alongPiece({ m, centre, length }: CrystalPiece, share: number, out = new Vector3()): Vector3 {
  return out
    .copy(TIP)
    .applyQuaternion(m.quaternion)
    .multiplyScalar(share * length)
    .add(centre);
}
