import type { Body } from 'cannon-es';
import { type Group, Matrix4, type Object3D, Quaternion, Vector3 } from 'three';
import { ROAD_VEHICLE_SPECS, type RoadVehicleSpec, type RoadVehicleType } from '../../../catalogues/road-vehicles';
import { UP } from '../../../math/axes';
import type { Point3, PointXZ, Triple } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';
import type { TrafficContext, VehicleClimate } from '../../contracts/structure-context';
import { buildRoadVehicleModel, type VehicleModel } from './vehicle-model';
import { rideHeight, VehicleRig } from './vehicle-rig';

export interface RoadVehicleSnapshot {
  climate?: string;
  type: RoadVehicleType;
  name: string;
  moving: boolean;
  /** Driven by physics at this moment. */
  physical: boolean;
  alive: boolean;
  hp: number;
  position: Triple;
  details: number;
  wheels: number;
  mass: number;
}

/** Where no climate decides. */
const PAINTS = [0xc94f3d, 0x4e7597, 0xb9a55c, 0x648363] as const;

const PHYSICAL_RANGE = 165; // m from the player
const WAYPOINT_REACHED = 11; // m
const LOOK_AHEAD = 0.3; // rad along the circle
const BRAKING_WAY = 9; // m
const TOO_STEEP = 2.2; // m in one step
const BOX_CENTRE = 1.6; // m above the ground

const GUN_RANGE = 125; // m
const RELOAD = 2.8; // s
const FIRST_SHOT = 2; // s
const AIM_HEIGHT = 2; // m above the player's ground point

const side = new Vector3();
const ahead = new Vector3();
const normal = new Vector3();
const basis = new Matrix4();
const goal = { x: 0, z: 0 };
const next = { x: 0, y: 0, z: 0 };
const local = new Vector3();
const turn = new Quaternion();

/**
 * A car, lorry, tanker or armoured carrier that stands parked or patrols a circle or a route. Near the player it is on
 * springs, far away it only slides over the ground. Its fields are captured by name and given to a bare instance when
 * the map is rebuilt, so everything works from them alone.
 */
export class RoadVehicle implements GameEntity {
  static readonly className = 'RoadVehicle';

  readonly kind = 'traffic';
  readonly ctx: TrafficContext;
  readonly type: RoadVehicleType;
  readonly spec: RoadVehicleSpec;
  readonly climate?: VehicleClimate;
  readonly model: VehicleModel;
  readonly g: Group;
  /** On the ground under its middle. */
  readonly pos: Vector3;
  /** 0 faces +z. */
  yaw: number;
  readonly patrol: boolean;
  readonly route: readonly PointXZ[] | null;
  routeIndex = 0;
  /** Where it is on its circle, rad. */
  phase: number;
  readonly orbitRadius: number;
  /** It goes round the other way since it found none ahead. */
  isReversed?: boolean;
  readonly centre: PointXZ;
  hp: number;
  alive = true;
  disposed = false;
  readonly hitR: number;
  readonly radius: number;
  /** m/s */
  speed = 0;
  /** Seconds until the gun may fire. */
  cool = FIRST_SHOT;
  rig: VehicleRig | null = null;
  body?: Body;

  /** The order of the random draws is part of the map. */
  constructor(
    ctx: TrafficContext,
    x: number,
    z: number,
    patrol = false,
    type: RoadVehicleType = 'car',
    route: readonly PointXZ[] | null = null,
  ) {
    this.ctx = ctx;
    this.climate = ctx.climate?.(x, z);
    this.type = typeFor(ctx, type in ROAD_VEHICLE_SPECS ? type : 'car', this.climate);
    this.spec = ROAD_VEHICLE_SPECS[this.type];
    const paint = this.climate?.paint ?? PAINTS[ctx.randomInt(0, PAINTS.length - 1)];
    this.model = buildRoadVehicleModel(ctx, this.type, paint, this.climate?.id);
    this.g = this.model.g;
    ctx.scene.add(this.g);

    this.pos = new Vector3(x, 0, z);
    this.yaw = ctx.random(0, 2 * Math.PI);
    this.patrol = patrol;
    this.route = route;
    this.phase = ctx.random(0, 2 * Math.PI);
    this.orbitRadius = ctx.random(23, 38);
    this.centre = {
      x: x - Math.sin(this.phase) * this.orbitRadius,
      z: z - Math.cos(this.phase) * this.orbitRadius,
    };
    if (patrol) {
      // Or it would first have to turn round under the player's eyes, which takes a lorry half a minute.
      const first = this.target();
      this.yaw = Math.atan2(first.x - x, first.z - z);
    }
    this.hp = this.spec.hp;
    this.radius = 0.55 * this.spec.length;
    this.hitR = this.radius;
    this.place();
    this.staticBody();
    ctx.register(this);
  }

  /** Sets it upright on the ground below it. */
  place(): void {
    const { ctx, pos, yaw, g } = this;
    pos.y = ctx.ground(pos.x, pos.z);
    ctx.normal(pos.x, pos.z, normal);
    side.crossVectors(normal, ahead.set(Math.sin(yaw), 0, Math.cos(yaw))).normalize();
    ahead.crossVectors(side, normal);
    g.position.copy(pos);
    g.quaternion.setFromRotationMatrix(basis.makeBasis(side, normal, ahead));
  }

  staticBody(): void {
    const { ctx, g, spec, model } = this;
    model.restWheels(ctx.ground);
    const { width, height, length, mass } = spec;
    this.body = ctx.physics.compound(g.position, g.quaternion);
    ctx.physics.block(this.body, { x: width, y: height, z: length }, { x: 0, y: BOX_CENTRE, z: 0 });
    this.body.gameEntity = this;
    this.body.crushMass = mass;
  }

  /** Puts it on springs, or back onto the ground. */
  dynamic(on: boolean): void {
    if (on === (this.rig !== null)) return;
    this.leavePhysics();
    if (on) {
      this.rig = new VehicleRig(this.ctx.physics, this.g, this.spec);
      this.body = this.rig.body;
      this.body.gameEntity = this;
    } else {
      this.place();
      this.staticBody();
    }
  }

  /** A crater opened beside it. */
  terrainChanged(): void {
    if (!this.alive || this.rig) return;
    this.ctx.physics.remove(this.body);
    this.place();
    this.staticBody();
  }

  /** Where a patrol is heading. */
  target(): PointXZ {
    const { route, pos, centre, phase, orbitRadius } = this;
    if (route?.length) {
      const waypoint = route[this.routeIndex]!;
      if (Math.hypot(waypoint.x - pos.x, waypoint.z - pos.z) >= WAYPOINT_REACHED) return waypoint;
      this.routeIndex = (this.routeIndex + 1) % route.length;
      return route[this.routeIndex]!;
    }
    const ahead = phase + (this.isReversed ? -LOOK_AHEAD : LOOK_AHEAD);
    goal.x = centre.x + Math.sin(ahead) * orbitRadius;
    goal.z = centre.z + Math.cos(ahead) * orbitRadius;
    return goal;
  }

  hitCheck(point: Vector3): boolean {
    const { g, spec, type } = this;
    local.copy(point).sub(g.position).applyQuaternion(turn.copy(g.quaternion).invert());
    if (Math.abs(local.x) >= spec.width / 2 + 0.35 || Math.abs(local.z) >= spec.length / 2 + 0.3) return false;
    return local.y > 0 && local.y < (type === 'car' ? 3.5 : 4.9);
  }

  update(dt: number): boolean {
    if (!this.alive) return false;
    const { ctx, pos } = this;
    const near =
      pos.distanceToSquared(ctx.player()) < PHYSICAL_RANGE * PHYSICAL_RANGE || ctx.physicalNear?.(pos) === true;
    if (this.patrol) {
      this.dynamic(near);
      if (this.rig) this.drive(this.rig, dt);
      else this.slide(dt);
    }
    if (near) this.aimGun(dt);
    return true;
  }

  /** Small things are drawn from near by only. */
  setDetail(on: boolean): void {
    this.model.fittings.visible(on);
    for (const child of this.g.children) if (child.userData.roadDetail) child.visible = on;
  }

  blast(centre: Vector3, radius: number, damage: number): void {
    const distance = this.pos.distanceTo(centre);
    if (distance > radius + this.hitR) return;
    this.hp -= damage * Math.max(0, 1 - distance / radius) * 1.3;
    if (this.hp <= 0) this.destroy(centre);
  }

  /** Breaks it into its pieces, which fly away from the given place. */
  destroy(from: Point3 = this.pos): void {
    if (!this.alive) return;
    const { ctx, model, g, pos, spec, type } = this;
    this.alive = false;
    this.leavePhysics();
    model.detailRoot.position.copy(g.position);
    model.detailRoot.quaternion.copy(g.quaternion);
    model.detailRoot.updateMatrixWorld(true);
    const push = new Vector3()
      .subVectors(pos, from as Vector3)
      .normalize()
      .multiplyScalar(5);
    push.addScaledVector(UP, 5);
    for (const piece of model.parts) {
      model.fittings.release(piece);
      ctx.detach(piece, push, 4);
    }
    this.leaveScene();
    ctx.reward(spec.reward, `${spec.name} В РАЗБОР`);
    const above = new Vector3().copy(pos).addScaledVector(UP, 2);
    if (type === 'tanker') {
      ctx.explode(above, 24, 95, 1.2);
      ctx.burn(pos);
    } else ctx.explode(above, 12, 30, 0.6);
  }

  /** Takes it out of the world without a reward. */
  dispose(): void {
    if (this.disposed || !this.alive) return;
    this.disposed = true;
    this.alive = false;
    this.leavePhysics();
    this.leaveScene();
  }

  snapshot(): RoadVehicleSnapshot {
    const { climate, type, spec, patrol, rig, alive, hp, pos, model } = this;
    return {
      climate: climate?.id,
      type,
      name: spec.name,
      moving: patrol,
      physical: rig !== null,
      alive,
      hp,
      position: pos.toArray(),
      details: model.details,
      wheels: model.wheels.length,
      mass: spec.mass,
    };
  }

  private drive(rig: VehicleRig, dt: number): void {
    const { g, pos, centre, spec, model } = this;
    const hasToTurn = rig.drive(this.target(), this.isShoreAhead() ? 0 : spec.speed, dt);
    if (hasToTurn) this.isReversed = !this.isReversed;
    this.ctx.physics.sync(g, rig.body);
    g.position.addScaledVector(local.copy(UP).applyQuaternion(g.quaternion), -rideHeight(spec));
    pos.copy(g.position);
    ahead.set(0, 0, 1).applyQuaternion(g.quaternion);
    this.yaw = Math.atan2(ahead.x, ahead.z);
    this.speed = rig.body.velocity.length();
    this.phase = Math.atan2(pos.x - centre.x, pos.z - centre.z);
    model.poseWheels(rig.vehicle);
  }

  private isShoreAhead(): boolean {
    const { ctx, pos, yaw } = this;
    return ctx.canDrive?.(pos.x + BRAKING_WAY * Math.sin(yaw), pos.z + BRAKING_WAY * Math.cos(yaw)) === false;
  }

  /** Nobody is near: no physics, only a place on the ground. */
  private slide(dt: number): void {
    const { ctx, pos, spec, centre, g, body, model } = this;
    const target = this.target();
    const dx = target.x - pos.x;
    const dz = target.z - pos.z;
    const distance = Math.hypot(dx, dz) || 1;
    const step = Math.min(distance, spec.speed * dt) / distance;
    next.x = pos.x + dx * step;
    next.z = pos.z + dz * step;
    if (ctx.canDrive?.(next.x, next.z) && Math.abs(ctx.ground(next.x, next.z) - pos.y) < TOO_STEEP) {
      pos.x = next.x;
      pos.z = next.z;
      this.yaw = Math.atan2(dx, dz);
      this.speed = spec.speed;
      this.phase = Math.atan2(pos.x - centre.x, pos.z - centre.z);
    } else {
      // Its goal moves on along the circle until a way opens.
      this.phase += dt;
      this.speed = 0;
    }
    this.place();
    if (body) {
      body.position.set(g.position.x, g.position.y, g.position.z);
      body.quaternion.set(g.quaternion.x, g.quaternion.y, g.quaternion.z, g.quaternion.w);
      body.aabbNeedsUpdate = true;
    }
    model.spinWheels((this.speed * dt) / spec.wheelRadius);
  }

  private aimGun(dt: number): void {
    const { ctx, g, pos } = this;
    const { turret, muzzle } = g.userData as { turret?: Object3D; muzzle?: Object3D };
    if (!turret) return;
    local.copy(ctx.player()).sub(pos);
    const distance = local.length();
    local.applyQuaternion(turn.copy(g.quaternion).invert());
    turret.rotation.y = Math.atan2(local.x, local.z);
    this.cool -= dt;
    if (this.cool >= 0 || distance >= GUN_RANGE || !ctx.hostile()) return;
    this.cool = RELOAD;
    const from = muzzle ? muzzle.getWorldPosition(new Vector3()) : g.localToWorld(new Vector3(0, 4.1, 0));
    ctx.shoot(from, new Vector3().copy(ctx.player()).addScaledVector(UP, AIM_HEIGHT));
  }

  private leavePhysics(): void {
    if (this.rig) this.rig.dispose();
    else this.ctx.physics.remove(this.body);
    this.rig = null;
  }

  private leaveScene(): void {
    this.ctx.scene.remove(this.g);
    this.model.dispose();
  }
}

/** Each climate has its own vehicles; only the temperate one takes whatever was asked for. */
function typeFor(ctx: TrafficContext, type: RoadVehicleType, climate?: VehicleClimate): RoadVehicleType {
  if (!climate || climate.id === 'temperate' || climate.types.includes(type)) return type;
  return climate.types[ctx.randomInt(0, climate.types.length - 1)] ?? type;
}
