/*
 * Gathers one snapshot of the simulation per call: world totals, chassis, wheels, rounds and the
 * latest events. It only reads the physics. With no tank the chassis fields are null, and with no
 * vehicle the wheel list is empty.
 */
import { type Body, Vec3, type WheelInfo } from 'cannon-es';
import { type Triple, toQuadruple, toTriple } from '../../../math/vectors';
import { hullForward, hullUp } from './hull-axes';
import type { PlanetPhysics } from './planet-physics';

const SHOWN_EVENTS = 30;

/**
 * Has the same keys as the result of `describeChassis`, so the snapshot keeps its shape; a key
 * added there belongs here too.
 */
const NO_TANK = {
  position: null,
  rootPosition: null,
  velocity: null,
  quaternion: null,
  up: null,
  bodyUp: null,
  forward: null,
  radialAlignment: null,
  altitude: null,
};

/** A planet's physics as plain data. */
export function describePhysics(physics: PlanetPhysics) {
  const { world, tank, vehicle, radius, mu, surfaceGravity, fixedDt } = physics;
  // In cannon-es, static and kinematic bodies have zero mass and so drop out here.
  const dynamic = world.bodies.filter(({ mass }) => mass > 0);
  return {
    radius,
    mu,
    surfaceGravity,
    time: physics.elapsed,
    fixedDt,
    substeps: world.stepnumber,
    bodyCount: world.bodies.length,
    shapeCount: shapesOf(world.bodies),
    dynamicBodyCount: dynamic.length,
    dynamicShapeCount: shapesOf(dynamic),
    worldGravity: toTriple(world.gravity),
    controls: { ...physics.controls },
    ...(tank ? describeChassis(physics, tank) : NO_TANK),
    contacts: vehicle?.wheelsInContact() ?? 0,
    wheels: vehicle?.wheelInfos.map((wheel) => describeWheel(physics, wheel)) ?? [],
    projectiles: physics.projectiles.map((round) => physics.projectileState(round)),
    events: physics.events.slice(-SHOWN_EVENTS),
  };
}

export type PlanetPhysicsState = ReturnType<typeof describePhysics>;

function shapesOf(bodies: readonly Body[]): number {
  return bodies.reduce((sum, { shapes }) => sum + shapes.length, 0);
}

function describeChassis(physics: PlanetPhysics, tank: Body) {
  const up = physics.upAt(tank.position);
  const bodyUp = hullUp(tank, new Vec3());
  // `radialAlignment` is the cosine of the lean from the planet's radius: 1 upright, -1 on the
  // roof. `altitude` counts from the base sphere, not the terrain: 103 m from the centre with a
  // radius of 100 gives 3, even over a hill.
  return {
    position: toTriple(tank.position),
    rootPosition: toTriple(physics.rootPosition()),
    velocity: toTriple(tank.velocity),
    quaternion: toQuadruple(tank.quaternion),
    up: toTriple(up),
    bodyUp: toTriple(bodyUp),
    forward: toTriple(hullForward(tank, new Vec3())),
    radialAlignment: up.dot(bodyUp),
    altitude: physics.center.distanceTo(tank.position) - physics.radius,
  };
}

function describeWheel({ center, radius }: PlanetPhysics, wheel: WheelInfo) {
  const { body, hitPointWorld, hitNormalWorld } = wheel.raycastResult;
  const supportVelocity: Triple = body ? toTriple(body.velocity) : [0, 0, 0];
  // `sphereGap` is the hit point's height over the base sphere, negative in a hollow and null
  // without contact.
  return {
    contact: wheel.isInContact,
    suspension: wheel.suspensionLength,
    force: wheel.suspensionForce,
    bodyId: body?.id ?? null,
    supportId: body?.cellTraffic?.id ?? body?.cellOrganelle?.id ?? null,
    supportVelocity,
    point: toTriple(hitPointWorld),
    normal: toTriple(hitNormalWorld),
    sphereGap: wheel.isInContact ? center.distanceTo(hitPointWorld) - radius : null,
  };
}
