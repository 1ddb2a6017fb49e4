import { Body, PointToPointConstraint, Vec3 } from 'cannon-es';
import { BufferGeometry, Line, LineBasicMaterial, Object3D, QuadraticBezierCurve3, Vector3 } from 'three';
import { levelled } from '../../../math/attitude';
import { clamp } from '../../../math/scalars';
import type { FlatPose, Pose, StructureContext } from '../../contracts/structure-context';
import { groundOf } from '../../ground-frame/ground-of';
import { MarkedBody } from '../../physics/bodies/marked-body';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import { followBody, freeAwakeBody } from '../../structures/model/loose-structure';
import { placeOnPose } from '../../structures/model/site-context';
import { STRUCTURE_GEOMETRIES } from '../../structures/model/structure-geometry';
import { trimCableStation } from './landmark-trim';

interface CableSite extends FlatPose {
  /** On a sphere: where the site lies, turned by its yaw. Absent: the context places it. */
  frame?: Pose;
}

interface CableStation extends DestructibleStructure {
  /** Part ids; the cable falls with the last of them. */
  poles: number[];
}

interface CableCabin extends DestructibleStructure {
  core: number;
}

const HEIGHT = 9; // m: the cable's ends above their sites
const SAG = 2;
const HANGER = 4; // from the middle of the cabin's body to the cable
/** The ground bulges between the stations: so far above it the cable carries the cabin free, m. */
const CLEARANCE = HANGER + 1.7;
const CABIN_MASS = 1500; // kg
const STRENGTH = 80_000; // N
const SPEED = 3; // m/s
const DRAWN_POINTS = 41;
/** The hanging cabin's own collision group: it docks inside its stations. */
const HANGING = 64;

/** From the cabin's middle to a corner of its floor, m. */
const CABIN_REACH = 2.7;
const CABIN_EDGES = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
] as const;

const target = new Vector3();
const under = new Vector3();

/** A cabin that shuttles between two stations, hung on a point that runs along the cable. */
export class Cableway {
  readonly lower: Vector3;
  readonly upper: Vector3;
  /** Place of the cabin along the cable, 0 at the lower end. */
  travel = 0;
  dir = 1;
  broken = false;
  speed = SPEED;
  readonly supports: CableStation[];
  readonly path: QuadraticBezierCurve3;
  readonly length: number;
  readonly line: Line;
  readonly cabin: CableCabin;
  readonly carrier: Body;
  readonly joint: PointToPointConstraint;

  constructor(
    private readonly ctx: StructureContext,
    lowerSite: CableSite,
    upperSite: CableSite,
  ) {
    const { physics, scene } = ctx;
    const [foot, top] = [contextAt(ctx, lowerSite), contextAt(ctx, upperSite)];
    this.lower = cableEnd(foot.pose);
    this.upper = cableEnd(top.pose);
    this.path = new QuadraticBezierCurve3(this.lower, new Vector3(), this.upper);
    this.length = this.lower.distanceTo(this.upper);
    this.supports = [buildStation(foot), buildStation(top)];
    this.line = new Line(new BufferGeometry(), new LineBasicMaterial({ color: 0x344e54 }));
    this.line.userData = { isFixture: true, visualOnly: true };
    this.stringCable();
    scene.add(this.line);

    this.cabin = buildCabin(foot, { x: 0, y: HEIGHT - HANGER, z: 0 });
    freeAwakeBody(this.cabin, CABIN_MASS);
    this.cabin.body.linearDamping = 0.12;
    this.cabin.body.angularDamping = 0.3;
    this.cabin.body.collisionFilterGroup = HANGING;
    for (const { body } of this.supports) body.collisionFilterMask = ~HANGING;
    const { x, y, z } = this.lower;
    this.carrier = new MarkedBody({ mass: 0, type: Body.KINEMATIC, position: new Vec3(x, y, z) });
    physics.world.addBody(this.carrier);
    const hook = new Vec3(0, HANGER, 0);
    this.joint = new PointToPointConstraint(this.cabin.body, hook, this.carrier, new Vec3(), STRENGTH);
    physics.world.addConstraint(this.joint);
  }

  /** The cable sags a little, unless the cabin would then run into the land as it is now. */
  stringCable(): void {
    const { ctx, path, line } = this;
    const ground = groundOf(ctx);
    const middle = path.v1.lerpVectors(path.v0, path.v2, 0.5);
    const up = ground.up(middle, new Vector3());
    const along = levelled(path.v2.clone().sub(path.v0), up).setLength(CABIN_REACH);
    const across = along.clone().cross(up);
    middle.addScaledVector(up, -SAG);
    let lift = 0;
    for (let point = 1; point < DRAWN_POINTS - 1; point++) {
      const travel = point / (DRAWN_POINTS - 1);
      path.getPoint(travel, target);
      for (const [ahead, aside] of CABIN_EDGES) {
        under.copy(target).addScaledVector(along, ahead).addScaledVector(across, aside);
        // Only so much of its middle point's lift reaches the curve there.
        lift = Math.max(lift, (CLEARANCE - ground.altitude(under)) / (2 * travel * (1 - travel)));
      }
    }
    middle.addScaledVector(up, lift);
    line.geometry.setFromPoints(path.getPoints(DRAWN_POINTS - 1));
  }

  /** Before the physics step. */
  update(dt: number): boolean {
    if (!this.broken && this.isCut()) this.drop();
    if (!this.broken) this.pull(dt);
    if (this.cabin.alive) followBody(this.cabin);
    return true;
  }

  snapshot() {
    const { broken, travel, length, cabin } = this;
    const { position, velocity, mass } = cabin.body;
    return { broken, travel, length, position: position.toArray(), velocity: velocity.toArray(), mass };
  }

  private isCut(): boolean {
    const { cabin, supports } = this;
    return !cabin.parts.has(cabin.core) || supports.some(({ poles, parts }) => !poles.some((id) => parts.has(id)));
  }

  private drop(): void {
    const { ctx, joint, carrier, line, cabin, supports } = this;
    this.broken = true;
    ctx.physics.world.removeConstraint(joint);
    ctx.physics.remove(carrier);
    ctx.partFalls?.(supports[0]!, line);
    line.visible = false;
    cabin.body.collisionFilterGroup = 1;
    cabin.body.wakeUp();
    ctx.message('ФУНИКУЛЁР: КАБИНА СВОБОДНА');
  }

  private pull(dt: number): void {
    this.travel += (this.dir * this.speed * dt) / this.length;
    if (this.travel >= 1 || this.travel <= 0) {
      this.travel = clamp(this.travel, 0, 1);
      this.dir = -this.dir;
    }
    this.path.getPoint(this.travel, target);
    const { position, velocity } = this.carrier;
    const step = Math.max(dt, 0.001);
    velocity.set((target.x - position.x) / step, (target.y - position.y) / step, (target.z - position.z) / step);
  }
}

/** Structures built with it stand in the site's own frame. */
function contextAt(ctx: StructureContext, site: CableSite): StructureContext & { pose: Pose } {
  const placed = new Object3D();
  placeOnPose(placed, site, ctx.pose);
  return { ...ctx, pose: site.frame ?? ctx.poseForStructure?.(site) ?? placed, poseForStructure: undefined };
}

function cableEnd({ position, quaternion }: Pose): Vector3 {
  return new Vector3(0, HEIGHT, 0).applyQuaternion(quaternion).add(position);
}

function buildStation(ctx: StructureContext): CableStation {
  const options = { x: 0, y: 0, z: 0, kind: 'cable-station', name: 'КАНАТНАЯ ДОРОГА ОБОРВАНА', reward: 250 } as const;
  const station = new DestructibleStructure(ctx, options);
  const poles = [-3, 3].map((at) => station.part(0x577b7b, [0.65, 9, 0.65], [at, 4.5, 0], { tag: 'support', hp: 48 }));
  station.part(0xc9b883, [8, 0.8, 4], [0, HEIGHT, 0], { tag: 'crossbar', hp: 40, supports: poles });
  station.part(0x6e9390, [2, 1, 2], [0, 9.2, 0], {
    geometry: STRUCTURE_GEOMETRIES.cylinder,
    tag: 'pulley',
    hp: 30,
    supports: poles,
  });
  trimCableStation(station);
  return Object.assign(station.batch(), { poles });
}

function buildCabin(ctx: StructureContext, pose: FlatPose): CableCabin {
  const cabin = new DestructibleStructure(ctx, { ...pose, kind: 'gondola', name: 'КАБИНА НА ЗЕМЛЕ', reward: 300 });
  const core = cabin.part(0xd89a46, [3.5, 1.4, 4], [0, 0, 0], { tag: 'cabin', hp: 70 });
  const supports = [core];
  for (const side of [-1, 1]) {
    cabin.part(0x82c4cc, [0.15, 1.8, 3.8], [1.7 * side, 1.6, 0], { tag: 'window', hp: 25, supports });
    cabin.part(0x4f6f6c, [0.18, 2.8, 0.18], [1.6 * side, 1.4, 1.8], { tag: 'frame', hp: 25, supports });
  }
  cabin.part(0x486e6f, [3.6, 0.25, 4.1], [0, 2.8, 0], { tag: 'roof', hp: 40, supports });
  cabin.beam(0x4c696b, [0, 2.9, 0], [0, HANGER, 0], 0.25, { tag: 'hanger', hp: 30, supports });
  return Object.assign(cabin.batch(), { core });
}
