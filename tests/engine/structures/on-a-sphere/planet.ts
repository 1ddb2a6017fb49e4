import { Quaternion, Scene, Vector3 } from 'three';
import { DebrisPool } from '../../../../src/engine/combat/debris/debris-pool';
import { DebrisRelease } from '../../../../src/engine/combat/debris/detach-debris';
import type { Detach } from '../../../../src/engine/contracts/debris';
import type { GameEntity, Updatable } from '../../../../src/engine/contracts/game-entity';
import type { SphericalWater } from '../../../../src/engine/contracts/spherical-surface';
import type {
  FlatPose,
  Pose,
  SpatialRailRoute,
  SphericalArcadeContext,
  TrafficContext,
} from '../../../../src/engine/contracts/structure-context';
import { SphericalGround } from '../../../../src/engine/ground-frame/spherical-ground';
import { siteContext } from '../../../../src/engine/structures/model/site-context';
import { ArcadeWorld } from '../../../../src/engine/structures/set-pieces/set-piece-director';
import { Submarine } from '../../../../src/engine/structures/set-pieces/submarine/submarine';
import { attitudeOf } from '../../../../src/math/attitude';
import { UP } from '../../../../src/math/axes';
import { GameplayRandom } from '../../../../src/math/random-streams';
import { smoothRamp } from '../../../../src/math/scalars';
import type { Point3 } from '../../../../src/math/vectors';
import { createMeshKit } from '../../../../src/models/kit/mesh-kit';
import type { GlobeSurface } from '../../../../src/worlds/arcade-globe-world/ground/globe-surface';
import { ArcadeGlobePhysics } from '../../../../src/worlds/arcade-globe-world/physics/arcade-globe-physics';
import { PlanetTerrain } from '../../../../src/worlds/planet-trajectory/ground/planet-terrain';
import { Diary } from '../film';
import { NO_LUCK } from '../structure-yard';

export const STEP = 1 / 60;
const RADIUS = 520;
/** Of the plain over the sea, m. */
export const PLAIN = 4;
/** The map lies on the planet's underside, where whatever takes +y for up goes wrong at once. */
const MAP_TURN = attitudeOf({ x: 0.7, y: -0.6, z: 0.4 }, { x: 0.2, y: 1, z: 0.3 }, new Quaternion());
const INTO_MAP = MAP_TURN.clone().invert();

/** A plain with a hill of 14 m in the west, and a bay whose shore lies at x = 130. */
export function heightAt(x: number, z: number): number {
  const hill = 14 * Math.exp(-((x + 130) ** 2 + z ** 2) / 70 ** 2);
  return PLAIN + hill - 24 * smoothRamp(Math.max(0, Math.min(1, (x - 120) / 40)));
}

/** A place of the map, with y over the sea, in world axes; and back. */
export function toWorld({ x, y, z }: Point3, out = new Vector3()): Vector3 {
  return out
    .set(x, RADIUS, z)
    .setLength(RADIUS + y)
    .applyQuaternion(MAP_TURN);
}

export function toLocal(point: Point3, out = new Vector3()): Vector3 {
  const height = out.copy(point).length() - RADIUS;
  return out
    .applyQuaternion(INTO_MAP)
    .multiplyScalar(RADIUS / Math.max(1, out.y))
    .setY(height);
}

export const onGround = (x: number, z: number, lift = 0): Vector3 => toWorld({ x, y: heightAt(x, z) + lift, z });

export function poseAt(pose: FlatPose): Pose {
  const position = toWorld(pose);
  const quaternion = attitudeOf(position, toWorld({ ...pose, z: pose.z + 1 }).sub(position), new Quaternion());
  return { position, quaternion: quaternion.multiply(new Quaternion().setFromAxisAngle(UP, pose.yaw ?? 0)) };
}

const place = new Vector3();

class BayPlanet extends PlanetTerrain {
  override readonly colliderPolicy = { half: 42, maxIdle: 12 };

  waterAt(point: Point3): SphericalWater {
    const depth = Math.max(0, -this.h(point));
    return { normal: this.upAt(point), signedDistance: place.copy(point).length() - RADIUS, depth, liquid: depth > 0 };
  }
}

const surface = new BayPlanet({
  radius: RADIUS,
  heightSource(direction) {
    toLocal(direction, place);
    return heightAt(place.x, place.z);
  },
  heightBounds: { min: -30, max: 30 },
});

/** A ring of 110 m round the map's middle, which climbs over the flank of the hill. */
export function railRing(): SpatialRailRoute {
  const RING = 110;
  const deck = (s: number) => onGround(RING * Math.sin(s / RING), RING * Math.cos(s / RING), 0.05);
  const at = (s: number) => {
    const position = deck(s);
    const up = position.clone().normalize();
    const tangent = deck(s + 1)
      .sub(deck(s - 1))
      .normalize();
    return { position, up, tangent, right: up.clone().cross(tangent).normalize(), s };
  };
  const nearest = (point: Vector3) => {
    const { x, z } = toLocal(point);
    return at(RING * Math.atan2(x, z));
  };
  return { spatial: true, at, nearest };
}

/** A planet of 520 m on which structures stand, drive and break; it writes down what they ask of the world. */
export function planet() {
  const scene = new Scene();
  // The physics asks for more than a planet's ground only when that is edited.
  const physics = new ArcadeGlobePhysics({
    surface: surface as unknown as GlobeSurface,
    tank: false,
    fixedDt: STEP,
  });
  const pool = new DebrisPool({ scene, physics, surface, watch() {} });
  const random = new GameplayRandom(1);
  const { detachDebris } = new DebrisRelease({ scene, pool, random: NO_LUCK, cloneTankPaint: (paint) => paint });
  const entities: GameEntity[] = [];
  /** Stepped before and after the physics, beside the entities that are not a director's. */
  const actors: (Updatable & { preStep?(dt: number): void })[] = [];
  const messages: string[] = [];
  const rewards: (string | undefined)[] = [];
  const explosions: Vector3[] = [];
  const flares: number[] = [];
  const shooters: (GameEntity | undefined)[] = [];
  const steam: Vector3[] = [];
  const player = onGround(0, 400);
  const diary = new Diary();
  /** From now on the diary reckons from there, which may move, with the up of its place. */
  const film = (middle: Vector3): void => {
    diary.middle = middle;
    diary.level.copy(attitudeOf(middle, toWorld({ x: 0, y: 0, z: 600 }).sub(middle), new Quaternion())).invert();
  };
  /** As on the globe, a flat height is offered too; it must never be asked. */
  const height = (): number => {
    throw new Error('The flat ground was asked on a sphere');
  };

  const context = {
    scene,
    physics,
    surface,
    height,
    ground: height,
    poseForStructure: poseAt,
    player: () => player,
    register(entity: GameEntity) {
      entities.push(entity);
      if (entity.update) actors.push(entity as GameEntity & Updatable);
    },
    detach: ((mesh, velocity, spin, chain) => {
      diary.noteRelease(mesh, velocity, spin);
      return detachDebris(mesh, velocity, spin, chain);
    }) satisfies Detach,
    reward(points: number, text?: string) {
      rewards.push(text);
      diary.note(`+ ${text}`, undefined, points / 10);
    },
    message(text: string) {
      messages.push(text);
      diary.note(`» ${text}`);
    },
    explode(point: Point3, radius: number, damage: number, power?: number) {
      diary.noteBurst(point, radius, damage, power);
      return explosions.push(new Vector3().copy(point)) > 0;
    },
    hostile: () => true,
    sight: (_from: Vector3, _to: Vector3, self?: GameEntity) => self !== undefined,
    shoot(from: Vector3, to: Vector3, damage?: number, self?: GameEntity) {
      shooters.push(self);
      const above = to.clone().sub(player).dot(player.clone().normalize());
      diary.note('shots', from, 1, { 'm over the player': above });
      diary.noteOrder('shot', damage);
    },
    flare(point: Point3, dt: number, age: number) {
      flares.push(age);
      diary.note('flame, half s', point, 2 * dt);
    },
    steam: (point: Point3) => void steam.push(new Vector3().copy(point)),
  };

  /** Runs for some seconds, or until `watch` answers true. */
  const step = (seconds: number, watch?: () => unknown): void => {
    for (let count = Math.round(seconds / STEP); count > 0; count--) {
      for (const actor of actors) actor.preStep?.(STEP);
      physics.step(STEP);
      for (const actor of actors) actor.update(STEP);
      pool.update(STEP);
      if (watch?.() === true) return;
    }
  };
  const ground = new SphericalGround(surface, physics);
  /** 1 for what stands upright, 0 for what lies on its side. */
  const uprightness = ({ position, quaternion }: Pose): number =>
    UP.clone().applyQuaternion(quaternion).dot(position.clone().normalize());
  return {
    scene,
    physics,
    surface,
    ground,
    random,
    context,
    player,
    entities,
    actors,
    debris: pool.items,
    diary,
    film,
    messages,
    rewards,
    explosions,
    flares,
    shooters,
    steam,
    step,
    uprightness,
  };
}

/** Its set pieces, with a director and without a train unless there are rails. */
export function directed(railRoute?: SphericalArcadeContext['railRoute']) {
  const world = planet();
  const blows: string[] = [];
  const context = {
    ...world.context,
    poseForStructure: undefined,
    railRoute,
    // The director steps them.
    register: (entity) => void world.entities.push(entity),
    ring: (...ring) => world.diary.noteRing(...ring),
    sound: (...tone) => world.diary.noteOrder('sound', ...tone),
    impact: ({ source }) => blows.push(source) < 0,
    effects: {
      spawnParticle: world.diary.noteParticle,
      firePuff: (at) => world.diary.note('flames', at),
      sparkBurst: (at) => world.diary.note('sparks', at),
      smokePuff: (at) => world.diary.note('smoke', at),
      spawnShockRing() {},
      addShake() {},
      addScorch() {},
      stampTrack() {},
    },
  } satisfies SphericalArcadeContext & { poseForStructure: undefined };
  const arcade = new ArcadeWorld(context);
  world.actors.push({ preStep: (dt) => arcade.preStep(dt), update: (dt) => void arcade.update(dt) });
  const surface = () => {
    arcade.sub = new Submarine(arcade, { x: 0, z: 0 }, siteContext(context, poseAt({ x: 190, y: 0, z: 0 })));
    return arcade.sub;
  };
  return { ...world, arcade, blows, surface };
}

/** Its traffic, on the land round that place. */
export function traffic(x: number, z: number) {
  const world = planet();
  const context: TrafficContext = {
    ...createMeshKit().meshKit,
    ...world.context,
    pose: poseAt({ x, y: 0, z }),
    toWorld,
    toLocal,
    random: NO_LUCK.range,
    randomInt: (from, to) => world.random.int(from, to),
    burn() {},
  };
  return { ...world, context };
}
