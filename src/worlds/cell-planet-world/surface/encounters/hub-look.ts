import {
  type BufferGeometry,
  Color,
  Group,
  type Mesh,
  type Object3D,
  RingGeometry,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { UP } from '../../../../math/axes';
import {
  addMesh,
  createDnaHelix,
  type DnaHelix,
  GLASS_ORDER,
  listOf,
  type MeshOf,
  type NativeColliderPart,
  TissueMaterial,
} from '../../../cell-creatures';
import { surfaceFrame } from '../../../planet-trajectory';

type Ground = Pick<SphericalSurface, 'surfacePoint' | 'normalAt' | 'upAt' | 'signedDistance'>;

const GLASS = { living: new Color(0x99d7bf), lost: new Color(0x745766), struck: new Color(0xf48276) };
/** m from the ground to the middle of helix and glass. */
const HEIGHT = 6;

/** The drawn ground is coarser than the exact one, and may lie a little above it. */
const OVER_THE_GROUND = { polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2 };
/** Spokes in each collider part of a rim: one box round all of it would stop the tank metres from it. */
const SPOKES_IN_PART = 4;

/** A torus that lies flat. */
export function rimOf(radius: number, tube: number, sides: number, spokes: number): BufferGeometry {
  const geometry = new TorusGeometry(radius, tube, sides, spokes).rotateX(Math.PI / 2);
  const partAt = (first: number): NativeColliderPart => ({
    indices: listOf(sides, (side) => listOf(SPOKES_IN_PART + 1, (spoke) => side * (spokes + 1) + first + spoke)).flat(),
  });
  geometry.userData.nativeColliderParts = listOf(spokes / SPOKES_IN_PART, (part) => partAt(part * SPOKES_IN_PART));
  return geometry;
}

/** Bends a flat thing over the ground under its frame: on a bank it would be half buried and half in the air. */
export function draped(geometry: BufferGeometry, frame: Object3D, ground: Ground): BufferGeometry {
  const places = geometry.getAttribute('position');
  const lift = ground.signedDistance(frame.position);
  const toFrame = frame.quaternion.clone().invert();
  const point = new Vector3();
  for (let index = 0; index < places.count; index++) {
    point.fromBufferAttribute(places, index).setY(0).applyQuaternion(frame.quaternion).add(frame.position);
    ground.surfacePoint(ground.upAt(point, point), lift, point).sub(frame.position).applyQuaternion(toFrame);
    places.setXYZ(index, point.x, point.y + places.getY(index), point.z);
  }
  return geometry;
}

export function createRimMaterial(): TissueMaterial {
  return new TissueMaterial({ color: 0x9cc7ab, roughness: 0.46, emissive: 0x31594d, emissiveIntensity: 0.2 });
}

/** A helix under glass, in a ring. */
export class HubLook {
  readonly group = new Group();
  readonly dna: DnaHelix;
  readonly rim: Mesh;
  readonly bubble: MeshOf<TissueMaterial>;
  private shownShare = Number.NaN;

  constructor(parent: Object3D, ground: Ground, direction: Vector3, rimMaterial: TissueMaterial) {
    const { group } = this;
    ground.surfacePoint(direction, 0.04, group.position);
    // Upright: the north hub stands on a steep bank, and would lie on its side across the route.
    group.quaternion.copy(surfaceFrame(direction).quaternion);
    parent.add(group);
    this.rim = addMesh(group, draped(rimOf(7, 0.55, 8, 40).translate(0, 0.5, 0), group, ground), rimMaterial);
    this.rim.castShadow = true;
    this.dna = createDnaHelix(group, { length: 10, radius: 1.2, strandRadius: 0.23, rungRadius: 0.14 });
    this.dna.group.position.y = HEIGHT;
    for (const strand of this.dna.strands) strand.castShadow = true;
    const glass = new TissueMaterial({ transparent: true, roughness: 0.3, depthWrite: false });
    this.bubble = addMesh(group, new SphereGeometry(1, 22, 16), glass, [0, HEIGHT, 0], [5, 7, 5]);
    this.bubble.renderOrder = GLASS_ORDER.cover;
    this.show(1, 0);
  }

  /** `share` of the DNA is left; `glow` is 1 at an injection, and fades. */
  show(share: number, glow: number): void {
    const { material } = this.bubble;
    material.color.lerpColors(share > 0 ? GLASS.living : GLASS.lost, GLASS.struck, glow);
    material.opacity = share > 0 ? 0.1 + 0.12 * glow : 0.04;
    if (share === this.shownShare) return;
    this.shownShare = share;
    const { group, parts, strands } = this.dna;
    const rungs = parts.slice(strands.length);
    this.dna.pose(1 - share);
    group.visible = share > 0;
    for (const [index, rung] of rungs.entries()) rung.visible = index < Math.ceil(rungs.length * share);
    this.group.updateWorldMatrix(true, true);
  }
}

/** Makes the pores: a rim round a dark floor. */
export class PoreLooks {
  private readonly floor = new TissueMaterial({ color: 0x275a55, roughness: 0.6, ...OVER_THE_GROUND });

  constructor(
    private readonly parent: Object3D,
    private readonly ground: Ground,
    private readonly rimMaterial: TissueMaterial,
  ) {}

  add(direction: Vector3): { g: Group; ring: Mesh } {
    const g = new Group();
    this.ground.surfacePoint(direction, 0.08, g.position);
    g.quaternion.setFromUnitVectors(UP, this.ground.normalAt(direction));
    const ring = addMesh(g, draped(rimOf(4.5, 0.5, 7, 28), g, this.ground), this.rimMaterial);
    const disc = new RingGeometry(0, 4, 28, 4).rotateX(-Math.PI / 2).translate(0, 0.02, 0);
    addMesh(g, draped(disc, g, this.ground), this.floor);
    this.parent.add(g);
    g.updateWorldMatrix(true, true);
    return { g, ring };
  }
}
