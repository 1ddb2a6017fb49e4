import { Body } from 'cannon-es';
import { BufferAttribute, type BufferGeometry, type Mesh, MeshLambertMaterial, Vector3 } from 'three';
import { levelled } from '../../../../math/attitude';
import type { Point3 } from '../../../../math/vectors';
import type { ParticleOptions } from '../../../contracts/effects';
import type { GameEntity } from '../../../contracts/game-entity';
import type { ArcadeContext } from '../../../contracts/structure-context';
import { scaledUp } from '../kit/places';
import { addPartMesh, SET_PIECE_GEOMETRIES } from '../kit/set-piece-meshes';
import type { RockslideRig } from './rockslide-rig';

/** N s per point of damage: how hard an explosion pushes a rock. */
const PUSH = 850;
/** Slower rocks raise no dust, m/s. */
const DUSTY = 2.5;
/** Steps between two clouds of one rock. */
const DUST_STRIDE = 4;
const DUST: ParticleOptions = { gr: -0.2, dg: 1.1, grow: 2.4, add: false, wd: 0.5 };

const materials = [0x8f928a, 0x7e8786, 0xa7a495].map(
  (color) => new MeshLambertMaterial({ color, vertexColors: true, flatShading: true }),
);
const faces = shadeFaces(SET_PIECE_GEOMETRIES.icosahedron.clone());

const up = new Vector3();
const foot = new Vector3();
const drift = new Vector3();

/** A rock of the slide. Nothing breaks it. */
export class SlideRock implements GameEntity {
  static readonly className = 'SlideRock';

  readonly kind = 'boulder';
  readonly rock = true;
  readonly alive = true;
  readonly m: Mesh;
  readonly pos: Vector3;
  readonly radius: number;
  readonly hitR: number;
  private steps: number;

  constructor(
    private readonly ctx: ArcadeContext,
    readonly body: Body,
    index: number,
  ) {
    const radius = body.boundingRadius;
    this.radius = radius;
    this.hitR = radius;
    this.m = addPartMesh(ctx.scene, 0, [radius, radius, radius], [0, 0, 0], faces);
    this.m.material = materials[index % materials.length]!;
    this.pos = this.m.position;
    // Each raises its dust in its turn.
    this.steps = index;
    ctx.register(this);
  }

  hitCheck(point: Vector3): boolean {
    return this.pos.distanceTo(point) < this.radius;
  }

  blast(centre: Point3, radius: number, damage: number): void {
    this.ctx.physics.blast(this.body, centre, radius, damage * PUSH);
  }

  /** Once after each physics step. */
  follow(rig: RockslideRig): void {
    const { ctx, m, body } = this;
    ctx.physics.sync(m, body);
    if (body.sleepState === Body.SLEEPING || !rig.released) return;
    rig.roll(body, scaledUp(ctx, body.position, 1, up));
    if (++this.steps % DUST_STRIDE === 0 && body.velocity.length() > DUSTY) this.raiseDust();
  }

  private raiseDust(): void {
    const { ctx, body, radius, pos } = this;
    const { x, y, z } = foot.copy(pos).addScaledVector(scaledUp(ctx, pos, 1, up), -0.8 * radius);
    levelled(drift.copy(body.velocity), up).multiplyScalar(0.25).addScaledVector(up, 1.3);
    const size = 0.6 * radius + 0.14 * body.velocity.length();
    ctx.effects?.spawnParticle(x, y, z, drift.x, drift.y, drift.z, 0.56, 0.49, 0.39, 0.45, size, 2.6, DUST);
  }
}

/** Each face of a rock has a tone of its own. */
function shadeFaces(geometry: BufferGeometry): BufferGeometry {
  const corners = geometry.getAttribute('position').count;
  const tones = Float32Array.from({ length: 3 * corners }, (_, at) => 0.82 + 0.09 * ((Math.floor(at / 9) * 7) % 5));
  return geometry.setAttribute('color', new BufferAttribute(tones, 3));
}
