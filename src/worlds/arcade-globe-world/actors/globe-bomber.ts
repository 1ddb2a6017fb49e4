import { Vector3 } from 'three';
import { BOMB, BOMBER_FLIGHT, BOMBER_WARNING, BomberPlane, buildBombModel } from '../../../engine/library';
import { attitudeOf, levelled } from '../../../math/attitude';
import { clamp } from '../../../math/scalars';
import { surfaceFrame } from '../../planet-trajectory';
import type { GlobeActorContext } from './actor-context';
import { Dice } from './dice';

const SALT = 20809;
/** It starts no farther round the planet, rad. */
const FARTHEST_START = 1.5;
const LIFETIME = 35; // s
/** How the wreck turns about its length and its wings, rad/s. */
const TUMBLE = { roll: 6, pitch: -1.2 };
/** Lower than this it has struck the ground, m. */
const CRASH_HEIGHT = 2;

const up = new Vector3();
const ahead = new Vector3();
const pull = new Vector3();

/** An air raid: one plane that climbs from behind the planet, crosses over the player and drops a stick of bombs. */
export class GlobeBomber extends BomberPlane {
  age = 0;
  /** Of the falling wreck, m/s. */
  readonly velocity = new Vector3();
  private readonly random: Dice;

  constructor(
    private readonly ctx: GlobeActorContext,
    { seed = 1 }: { seed?: number } = {},
  ) {
    if (!ctx.projectile) throw new Error('Arcade globe bomber requires shared ctx.projectile(spec)');
    super(ctx.supplies.kit, ctx.supplies.forms);
    const { surface, scene } = ctx;
    this.random = new Dice(seed, 0, 0, SALT);
    const bearing = this.random.range(0, 2 * Math.PI);
    this.bombs = this.random.next() > 0.5 ? 4 : 3;
    const over = surfaceFrame(ctx.playerEntity().pos, undefined, surface.center);
    const heading = over.forward.multiplyScalar(Math.cos(bearing)).addScaledVector(over.right, Math.sin(bearing));
    const back = Math.min(FARTHEST_START, BOMBER_FLIGHT.start / surface.radius);
    up.copy(over.up).multiplyScalar(Math.cos(back)).addScaledVector(heading, -Math.sin(back));
    surface.surfacePoint(up, BOMBER_FLIGHT.lowest, this.pos);
    levelled(this.dir.copy(heading), up).normalize();
    this.pose();
    scene.add(this.g);
    ctx.register(this);
    ctx.message(BOMBER_WARNING);
  }

  /** False once it is gone. */
  update(dt: number): boolean {
    if (!this.alive) return false;
    this.age += dt;
    if (this.dead) this.fall(dt);
    else this.fly(dt);
    return this.alive;
  }

  override snapshot() {
    return { kind: this.kind, ...super.snapshot() };
  }

  protected shootDown(points: number, text: string): void {
    const { ctx, pos } = this;
    this.velocity.copy(this.dir).multiplyScalar(0.7 * this.speed);
    ctx.reward(points, text);
    ctx.smoke(pos, 1.6);
    ctx.fireAndDust.blast(pos, this.radius);
  }

  private pose(): void {
    const { g, pos } = this;
    g.position.copy(pos);
    attitudeOf(this.ctx.surface.upAt(pos, up), this.dir, g.quaternion);
    g.updateMatrixWorld(true);
  }

  private fly(dt: number): void {
    const { pos, dir, speed } = this;
    const { surface } = this.ctx;
    const { lowest, clearance, sink, climb } = BOMBER_FLIGHT;
    pos.addScaledVector(dir, speed * dt);
    let height: number = lowest;
    for (let time = 0; time <= 3; time += 0.5) {
      surface.upAt(ahead.copy(pos).addScaledVector(dir, speed * time), ahead);
      height = Math.max(height, surface.h(ahead) + clearance);
    }
    levelled(dir, surface.upAt(pos, up)).normalize();
    pos.addScaledVector(up, clamp(surface.radius + height - pos.distanceTo(surface.center), -sink * dt, climb * dt));
    this.turnPropellers(dt);
    this.pose();
    this.bomb(dt);
    if (this.age > LIFETIME) this.leave();
  }

  /** A bomb for which there is no room in the air is lost. */
  private bomb(dt: number): void {
    const { ctx, pos, dir, speed } = this;
    const { surface, physics } = ctx;
    this.drop -= dt;
    if (this.bombs === 0 || this.drop > 0) return;
    const away = pos.distanceTo(ctx.playerEntity().pos);
    if (!this.isOverTarget(away, surface.signedDistance(pos), physics.gravityAt(pos, pull).length())) return;
    surface.upAt(pos, up);
    ctx.projectile({
      position: pos.clone().addScaledVector(up, -1.5),
      velocity: dir.clone().multiplyScalar(speed).addScaledVector(up, -2),
      owner: 'b',
      damage: BOMB.damage,
      radius: BOMB.radius,
      mesh: buildBombModel(ctx.supplies.kit),
      ignoreEntity: this,
    });
    this.bombs--;
    this.bombsDropped++;
    this.drop = BOMB.gap;
  }

  private fall(dt: number): void {
    const { ctx, pos, velocity, g } = this;
    ctx.physics.gravityAt(pos, pull);
    pos.addScaledVector(velocity, dt).addScaledVector(pull, (dt * dt) / 2);
    velocity.addScaledVector(pull, dt);
    g.position.copy(pos);
    g.rotateZ(TUMBLE.roll * dt).rotateX(TUMBLE.pitch * dt);
    ctx.smoke(pos, 1.6);
    ctx.fireAndDust.effects.smokePuff(pos, 1.6);
    ctx.fireAndDust.effects.firePuff(pos, 1.4);
    if (ctx.surface.signedDistance(pos) < CRASH_HEIGHT) this.crash();
  }

  private crash(): void {
    const { ctx, pos } = this;
    ctx.explode(pos, 34, 80, 1.6);
    const upright = ctx.surface.upAt(pos);
    for (const mesh of this.hitMeshes) ctx.detach(mesh, this.random.throw(upright, 12, 4, 14), 9);
    ctx.smoulder(pos);
    this.crashed = true;
    this.leave();
  }
}
