import { Vec3 } from 'cannon-es';
import { Group, type Mesh, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import { disposeDetails } from '../../../../models/details/detail-boxes';
import type { SetPieceHost, TrainCarPiece } from '../../../contracts/set-pieces';
import { structureMaterial } from '../../model/structure-geometry';
import { scaledUp, toLocalPoint } from '../kit/places';
import type { Train } from './train';
import { buildCarModel, IRON } from './train-model';
import type { RigCar, TrainRig } from './train-rig';
import { breathe, burn, strikeSparks } from './train-smoke';

const WHEEL_RADIUS = 0.72; // m
/** How high a shot may pass over the middle of a car and still hit it, m. */
const CABIN_TOP = 3.2;
const ROOF_TOP = 1.55;
/** N s per point of damage: how hard an explosion pushes a car. */
const PUSH = 1350;

/** Nobody sees smoke and sparks from farther away, m. */
const SEEN = 350;
/** Slower than this a car off the rails only slides, m/s. */
const GRINDING = 2.5;

const local = new Vector3();
const velocity = new Vector3();
const up = new Vector3();
const forward = new Vec3();

/** The locomotive or one of its wagons. */
export class TrainCar implements TrainCarPiece {
  static readonly className = 'TrainCar';

  readonly kind = 'train';
  readonly loco: boolean;
  readonly body: RigCar['body'];
  readonly g = new Group();
  readonly pos = this.g.position;
  readonly hull: Mesh;
  readonly wheels: Mesh[];
  hp: number;
  readonly radius = 8;
  readonly hitR = 6;
  alive = true;
  /** Destroyed, or driven off the map for good. A whole train that leaves comes back, so its cars are not gone. */
  isGone = false;
  private readonly rig: TrainRig;
  /** Boxes on top that fly off when the car goes up. */
  private readonly top: readonly Mesh[];
  /** Seconds since its end. */
  private burnt = 0;

  constructor(
    private readonly host: SetPieceHost,
    readonly train: Train,
    readonly index: number,
    readonly physical: RigCar,
  ) {
    this.rig = train.rig;
    this.loco = index === 0;
    this.hp = this.loco ? 180 : 110;
    this.body = physical.body;
    const { ctx } = host;

    const { hull, wheels, top } = buildCarModel(this.g, index, ctx.forms);
    this.hull = hull;
    this.wheels = wheels;
    this.top = top;
    ctx.scene.add(this.g);
    ctx.physics.sync(this.g, this.body);
    ctx.register(this);
    host.trackImpact(this.body, 'ПОЕЗД');
  }

  hitCheck(point: Vector3): boolean {
    const { x, y, z } = toLocalPoint(this.g, point, local);
    return Math.abs(x) < 2.45 && Math.abs(z) < 5.9 && y > -1.5 && y < (this.loco ? CABIN_TOP : ROOF_TOP);
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (!this.alive) return;
    this.host.ctx.physics.blast(this.body, centre, radius, damage * PUSH);
    this.hp -= damage * Math.max(0, 1 - this.pos.distanceTo(centre) / radius);
    if (this.hp <= 0) this.destroy();
  }

  destroy(): boolean {
    if (!this.alive) return false;
    const { host, body, g, pos } = this;
    const { ctx } = host;
    this.alive = false;
    this.isGone = true;
    this.rig.destroy(this.index);
    host.counters.trains++;
    // Nobody hides or shows what is no longer a target.
    g.visible = true;
    this.hull.material = structureMaterial(IRON);
    for (const mesh of this.top) ctx.detach(mesh, scaledUp(ctx, pos, 4, velocity).add(body.velocity), 3);
    ctx.explode(pos, 15, 28, 0.7);
    if (this.loco) host.reward('ЛОКОМОТИВУ ВЫХОДНОЙ', 500);
    else host.reward('ВАГОН В РАСХОД', 180);
    return true;
  }

  update(dt: number): true {
    const { body, g, wheels } = this;
    this.host.ctx.physics.sync(g, body);
    forward.set(0, 0, 1);
    body.quaternion.vmult(forward, forward);
    const turn = (body.velocity.dot(forward) * dt) / WHEEL_RADIUS;
    for (const wheel of wheels) wheel.rotateY(-turn);
    this.smoke(dt);
    return true;
  }

  /** Out of the scene, without a reward. */
  dispose(): void {
    this.alive = false;
    this.g.removeFromParent();
    disposeDetails(this.g);
  }

  /** A running engine smokes, a wreck burns for a while, and what has left the rails strikes sparks. */
  private smoke(dt: number): void {
    const { g, physical, body, loco, rig } = this;
    const { effects, player } = this.host.ctx;
    if (physical.wreck) this.burnt += dt;
    if (!effects || this.pos.distanceToSquared(player()) > SEEN ** 2) return;
    scaledUp(this.host.ctx, this.pos, 1, up);
    if (physical.wreck) burn(effects, g, up, this.burnt, dt);
    else if (!physical.guided && body.velocity.length() > GRINDING) strikeSparks(effects, g, rig.time, dt);
    else if (loco && physical.guided) breathe(effects, g, up, body.velocity, rig.time, dt);
  }
}
