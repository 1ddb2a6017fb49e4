import { Group, type Mesh, Sprite, Vector3 } from 'three';
import type { EntityContact, GameEntity } from '../../../engine/contracts/game-entity';
import { firstMeshHit, MeshHit } from '../../../engine/library';
import type { CaveSurface } from '../rock/cave-surface';
import type { ClusterSite } from './cluster-sites';
import { alongPiece, type CrystalPiece } from './crystal-piece';
import { CRYSTAL_STYLES, type CrystalStyle, RUBY_GLOW } from './crystal-prism';
import { ceilingPointAt } from './roof-points';

const meshHit = new MeshHit();

/** Prisms that hang together from one roof sheet, as one target. */
export class CeilingCrystalCluster implements GameEntity {
  readonly kind = 'cave-ceiling-crystal';
  readonly name: string;
  readonly phase: number;
  readonly style: CrystalStyle;
  /** Id of its gallery zone. */
  readonly place: string | undefined;
  readonly g = new Group();
  /** Rubies only. */
  readonly glow: Sprite | undefined;
  readonly pos = new Vector3();
  readonly radius: number;
  readonly contactRadius: number;
  readonly hitR: number;
  /** The pieces that still hang, and their meshes. */
  living: readonly CrystalPiece[];
  private meshes: readonly Mesh[];
  private readonly initialWeight: number;

  /** It has at least one piece. */
  constructor(
    readonly id: number,
    { phase, style, place }: ClusterSite,
    readonly surface: CaveSurface,
    readonly anchor: Vector3,
    readonly pieces: readonly CrystalPiece[],
    private readonly onHit: (cluster: CeilingCrystalCluster, damage: number, point: Vector3) => number,
  ) {
    this.name = CRYSTAL_STYLES[style].name;
    this.phase = phase;
    this.style = style;
    this.place = place;
    this.living = pieces;
    this.meshes = pieces.map(({ m }) => m);
    this.initialWeight = weightOf(pieces);

    const { g, pos } = this;
    g.name = `ceiling-${style}-${id}`;
    g.position.copy(anchor);
    for (const { m, centre } of pieces) {
      g.attach(m);
      pos.addScaledVector(centre, 1 / pieces.length);
    }
    this.radius = Math.max(3, ...pieces.map(({ m, centre }) => centre.distanceTo(pos) + m.scale.length() / 2));
    this.contactRadius = this.radius;
    this.hitR = this.radius;
    if (this.luminous) {
      this.glow = new Sprite(RUBY_GLOW);
      g.add(this.glow);
    }
    g.updateMatrixWorld(true);
  }

  get luminous(): boolean {
    return this.style === 'ruby';
  }

  get alive(): boolean {
    return this.living.length > 0;
  }

  get hp(): number {
    return this.living.reduce((sum, { hp }) => sum + hp, 0);
  }

  get fallen(): number {
    return this.pieces.length - this.living.length;
  }

  /** The share of its weight that still hangs. */
  get strength(): number {
    return weightOf(this.living) / this.initialWeight;
  }

  lose(piece: CrystalPiece): void {
    piece.alive = false;
    piece.hp = 0;
    this.living = this.living.filter(({ alive }) => alive);
    this.meshes = this.living.map(({ m }) => m);
  }

  /** Near the tip of the heaviest piece. */
  lightPosition(out = new Vector3()): Vector3 {
    let heaviest: CrystalPiece | undefined;
    for (const piece of this.living) if (piece.weight > (heaviest?.weight ?? 0)) heaviest = piece;
    return heaviest ? alongPiece(heaviest, 0.35, out) : out.copy(this.pos);
  }

  segmentContact(a: Vector3, b: Vector3): EntityContact | undefined {
    return firstMeshHit(this.meshes, a, b, meshHit) && { point: meshHit.point.clone(), fraction: meshHit.fraction };
  }

  hit(damage: number, point = this.pos): number {
    return this.onHit(this, damage, point);
  }

  state() {
    const { id, style, place, alive, hp, anchor, surface, pieces, living, fallen, strength } = this;
    const [first] = living;
    return {
      id,
      style,
      place,
      alive,
      hp,
      position: this.pos.toArray(),
      anchor: anchor.toArray(),
      surface: surface.id,
      roof: ceilingPointAt(surface, anchor.x, anchor.z)?.toArray(),
      tip: first && alongPiece(first, 0.5).toArray(),
      base: first && alongPiece(first, -0.5).toArray(),
      baseGapMin: Math.min(...pieces.map(({ baseGapMin }) => baseGapMin)),
      baseGapMax: Math.max(...pieces.map(({ baseGapMax }) => baseGapMax)),
      pieces: living.length,
      fallen,
      strength,
      target: first?.centre.toArray(),
    };
  }
}

function weightOf(pieces: readonly CrystalPiece[]): number {
  let sum = 0;
  for (const { weight } of pieces) sum += weight;
  return sum;
}
