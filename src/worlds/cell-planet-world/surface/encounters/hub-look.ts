import {
  CircleGeometry,
  Color,
  Group,
  type Mesh,
  type Object3D,
  SphereGeometry,
  TorusGeometry,
  type Vector3,
} from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { UP } from '../../../../math/axes';
import {
  addMesh,
  createDnaHelix,
  type DnaHelix,
  GLASS_ORDER,
  type MeshOf,
  TissueMaterial,
} from '../../../cell-creatures';

type Ground = Pick<SphericalSurface, 'surfacePoint' | 'normalAt' | 'frameAt'>;

const GLASS = { living: new Color(0x99d7bf), lost: new Color(0x745766), struck: new Color(0xf48276) };
/** m from the ground to the middle of helix and glass. */
const HEIGHT = 6;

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
    group.quaternion.copy(ground.frameAt(direction).quaternion);
    parent.add(group);
    this.rim = addMesh(group, new TorusGeometry(7, 0.55, 8, 40).rotateX(Math.PI / 2), rimMaterial, [0, 0.5, 0]);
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

/** The forms that all pores of a planet share. */
export class PoreLooks {
  private readonly ring = new TorusGeometry(4.5, 0.5, 7, 28).rotateX(Math.PI / 2);
  private readonly disc = new CircleGeometry(4, 28).rotateX(-Math.PI / 2);
  private readonly floor = new TissueMaterial({ color: 0x275a55, roughness: 0.6 });

  constructor(
    private readonly parent: Object3D,
    private readonly ground: Ground,
    private readonly rimMaterial: TissueMaterial,
  ) {}

  add(direction: Vector3): { g: Group; ring: Mesh } {
    const g = new Group();
    this.ground.surfacePoint(direction, 0.08, g.position);
    g.quaternion.setFromUnitVectors(UP, this.ground.normalAt(direction));
    const ring = addMesh(g, this.ring, this.rimMaterial);
    addMesh(g, this.disc, this.floor, [0, 0.02, 0]);
    this.parent.add(g);
    g.updateWorldMatrix(true, true);
    return { g, ring };
  }
}
