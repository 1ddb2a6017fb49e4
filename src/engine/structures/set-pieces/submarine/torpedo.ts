/*
 * Carries a torpedo from its launch to its end, in two stages that `update` tells apart by whether
 * `body` exists. At first `run` moves the group by hand along a level heading; once the run is
 * over, `beach` gives it a physics body and a fuse, and `burn` counts that down to `detonate`.
 * Damage through `blast` can end it earlier in `intercept`. Both endings check `alive` and then
 * call `dispose`, so only one of them takes effect.
 */
import type { Body, ContactEquation } from 'cannon-es';
import { Group, Vector3 } from 'three';
import { attitudeOf, levelled } from '../../../../math/attitude';
import { beats } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { addDetailBox, bakeDetails, disposeDetails } from '../../../../models/details/detail-boxes';
import type { EntityContact } from '../../../contracts/game-entity';
import type { SubmarineHost, TorpedoPiece } from '../../../contracts/set-pieces';
import { groundOf } from '../../../ground-frame/ground-of';
import { onWaterSurface, scaledUp } from '../kit/places';
import { addPartMesh, SET_PIECE_GEOMETRIES } from '../kit/set-piece-meshes';
import { spray } from '../kit/spray';
import { segmentCylinderHit } from './cylinder-hit';

const SPEED = 26; // m/s
/** It runs at least so far before it looks for the shore, m; and so long at most, s. */
const SHORTEST_RUN = 18;
/**
 * At 26 m/s this ends a run after about 169 m, however far off the target was.
 */
const LONGEST_RUN = 6.5;
/**
 * For so long after the start, high ground does not count as the shore.
 */
const LEAVING = 0.4; // s
/** Ground this far over the water stops it, m. */
const SHORE = 0.6;
/** A sphere's water has no level under the land: there the ground stops it when it is so deep in it, m. */
const BURIED = 0.25;
/** It is set down so high over the ground, and over the flat map's water, m. */
const DROP = { ground: 1.2, water: 0.8 } as const;
const FUSE = 2.5; // s
/**
 * Both shapes lie along the group's z axis and must match the meshes in `build`: the band there is
 * 0.3 long round z = 1.3, hence 1.15 to 1.45 here.
 */
const HULL = { radius: 0.7, front: 2.6, rear: -2.6 } as const;
const BAND = { radius: 0.75, front: 1.45, rear: 1.15 } as const;
/** Per second. */
const WAKES = 8;
const SPLASHES = 30;

/**
 * Scratch vectors shared by all torpedoes: nothing in them may be relied on after another call.
 */
const up = new Vector3();
const tail = new Vector3();

/** Runs over the water to where the player stood, and lies on the shore for a moment before it goes off. */
export class Torpedo implements TorpedoPiece {
  static readonly className = 'Torpedo';

  readonly kind = 'torpedo';
  readonly g = new Group();
  /**
   * The group's own vector, so whatever moves `pos` moves the model.
   */
  readonly pos = this.g.position;
  readonly direction = new Vector3();
  /** To the place that it was aimed at, m. */
  readonly distance: number;
  travel = 0;
  age = 0;
  hp = 18;
  readonly radius = 2;
  readonly hitR = 1.4;
  alive = true;
  fuse: number | null = null;
  /** On the shore only. */
  body?: Body;

  constructor(
    private readonly host: SubmarineHost,
    from: Point3,
    to: Point3,
  ) {
    const { ctx } = host;
    this.pos.copy(from);
    levelled(this.direction.subVectors(to, from), groundOf(ctx).up(from, up));
    // Taken before the vector is normalized, while its length still is the level distance to the
    // target.
    this.distance = this.direction.length();
    this.direction.normalize();
    attitudeOf(up, this.direction, this.g.quaternion);
    this.build();
    ctx.scene.add(this.g);
    ctx.register(this);
  }

  update(dt: number): boolean {
    if (!this.alive) return false;
    this.age += dt;
    if (this.body) this.burn(dt);
    else this.run(dt);
    return this.alive;
  }

  segmentContact(a: Vector3, b: Vector3): EntityContact | undefined {
    const hull = segmentCylinderHit(a, b, this.g, HULL);
    const band = segmentCylinderHit(a, b, this.g, BAND);
    // The nearer hit along the segment wins. From the side that is the band, which stands 0.05 m
    // proud of the hull.
    return band && (!hull || band.fraction < hull.fraction) ? band : hull;
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (!this.alive) return;
    // Damage falls off linearly: 30 points at half the radius take 15 of the 18 hp, and beyond the
    // radius nothing is lost.
    this.hp -= damage * Math.max(0, 1 - this.pos.distanceTo(centre) / radius);
    if (this.hp <= 0) this.intercept();
  }

  /** Shot down. */
  intercept(): boolean {
    if (!this.alive) return false;
    const { host, pos } = this;
    // Comes before the explosion, so that a blast from it that reaches this torpedo finds `alive`
    // false and stops there.
    this.dispose();
    host.ctx.explode(pos, 7, 12, 0.35);
    host.counters.interceptions++;
    host.callOff();
    host.reward('АТОМ ОТМЕНЯЕТСЯ', 800);
    return true;
  }

  detonate(): boolean {
    if (!this.alive) return false;
    const { host, pos } = this;
    this.dispose();
    host.counters.detonations++;
    host.ctx.explode(scaledUp(host.ctx, pos, 1).add(pos), 48, 170, 2);
    host.waterPulse(pos);
    host.announce('ДАЧНЫЙ АТОМ', 'Отъезжай от заряда. Укрытия ослабляют удар.', 'danger');
    return true;
  }

  state() {
    const { pos, age, alive, fuse, body, direction, host } = this;
    const velocity = body ? toTriple(body.velocity) : direction.clone().multiplyScalar(SPEED).toArray();
    // `rests` reads this shared vector, so it has to be filled before the contacts are searched.
    scaledUp(host.ctx, pos, 1, up);
    // The normal may point either way, hence the absolute value. Over 0.25 means a surface less
    // than about 75° from level, so leaning on a wall is no support.
    const rests = ({ bi, bj, ni, enabled }: ContactEquation): boolean =>
      enabled && (bi === body || bj === body) && Math.abs(up.dot(ni)) > 0.25;
    const supported = body !== undefined && host.ctx.physics.world.contacts.some(rests);
    return { position: pos.toArray(), age, alive, fuse, velocity, supported };
  }

  private run(dt: number): void {
    const { pos, direction, age, distance, host } = this;
    const { ctx } = host;
    this.travel += SPEED * dt;
    pos.addScaledVector(direction, SPEED * dt);
    onWaterSurface(ctx, pos, 0.35 + 0.12 * Math.sin(13 * age), pos);
    const ground = groundOf(ctx);
    // `ground.up` has to run first, as it fills the `up` that `levelled` then uses. Levelling anew
    // at each step keeps the heading along the water where that curves.
    attitudeOf(ground.up(pos, up), levelled(direction, up).normalize(), this.g.quaternion);
    const altitude = ground.altitude(pos);
    // On the flat map `pos.y - altitude` is the height of the ground: at y = 0.4 and altitude -0.3
    // it is 0.7, which is over `SHORE`.
    const isStranded = age > LEAVING && (ctx.surface ? altitude < -BURIED : pos.y - altitude > SHORE);
    // A target 10 m away still gets a run of 18 m, one at 40 m gets 40 m; stranding or the time
    // limit ends either sooner.
    if (isStranded || this.travel >= Math.max(SHORTEST_RUN, distance) || age > LONGEST_RUN) this.beach(altitude);
    else this.leaveWake(dt);
  }

  private leaveWake(dt: number): void {
    const { age, pos, direction, host } = this;
    if (beats(age, dt, WAKES)) host.ctx.ring(pos, 3, 0.5, 0xaadfde);
    if (!beats(age, dt, SPLASHES)) return;
    // `HULL.rear` is negative, so this steps back from the middle to the stern.
    tail.copy(pos).addScaledVector(direction, HULL.rear);
    spray(host.ctx, tail, { strength: 3, spread: 0.7, turn: Math.floor(age * SPLASHES) });
  }

  private beach(altitude: number): void {
    const { g, pos, direction, host } = this;
    const { physics, surface } = host.ctx;
    // Takes the larger of the two lifts: y = 0.4 and altitude -0.3 ask for 0.4 and 1.5, so it
    // rises 1.5 m and hangs 1.2 m over the ground. With a `surface` the lift is at least 0, so it
    // is not pushed down.
    pos.add(scaledUp(host.ctx, pos, Math.max(surface ? 0 : DROP.water - pos.y, DROP.ground - altitude), up));
    this.fuse = FUSE;
    const velocity = new Vector3().copy(direction).multiplyScalar(2);
    // Setting `body` is what switches `update` over to `burn`.
    this.body = physics.body(g, { x: 1.4, y: 1.4, z: 5.2 }, velocity, undefined, 25);
    this.body.gameEntity = this;
    host.announce('ЗАРЯД НА БЕРЕГУ', 'Ещё 2,5 секунды: стреляй в красную торпеду!', 'danger');
  }

  private burn(dt: number): void {
    // Synced before the fuse is checked, so that the explosion happens where the body lies now.
    if (this.body) this.host.ctx.physics.sync(this.g, this.body);
    this.fuse = (this.fuse ?? 0) - dt;
    if (this.fuse <= 0) this.detonate();
  }

  private dispose(): void {
    this.alive = false;
    // `body` is still undefined here if the torpedo was hit during its run.
    this.host.ctx.physics.remove(this.body);
    this.g.removeFromParent();
    disposeDetails(this.g);
  }

  private build(): void {
    const { g, host } = this;
    const { cylinder } = SET_PIECE_GEOMETRIES;
    const hull = addPartMesh(g, 0xff6853, [1.4, 5.2, 1.4], [0, 0, 0], cylinder, host.ctx.forms);
    const band = addPartMesh(g, 0xffdf88, [1.5, 0.3, 1.5], [0, 0, 1.3], cylinder, host.ctx.forms);
    const nose = addPartMesh(g, 0xffdf88, [1.4, 1, 1.4], [0, 0, 3.1], SET_PIECE_GEOMETRIES.cone);
    const motor = addPartMesh(g, 0x35575b, [0.9, 0.6, 0.9], [0, 0, -2.8], cylinder, host.ctx.forms);
    // The shapes are built along y; a quarter turn about x lays that length along z, the heading.
    // In the details below, negative y therefore points to the tail.
    for (const mesh of [hull, band, nose, motor]) mesh.rotation.x = Math.PI / 2;
    for (const turn of [0, Math.PI / 2]) addDetailBox(motor, 0xb0a75e, [1.5, 0.1, 0.2], [0, -0.36, 0], [0, turn, 0]);
    bakeDetails(motor);
    for (const side of [-1, 1]) {
      addDetailBox(hull, 0x35575b, [1.3, 0.6, 0.075], [0.65 * side, -1.6, 0]);
      addDetailBox(hull, 0x35575b, [0.075, 0.6, 1.3], [0, -1.6, 0.65 * side]);
      addDetailBox(hull, 0xffd98a, [0.3, 0.24, 0.06], [0.67 * side, 1.5, 0]);
    }
    bakeDetails(hull);
  }
}
