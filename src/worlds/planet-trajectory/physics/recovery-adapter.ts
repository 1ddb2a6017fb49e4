import { type Body, Vec3 } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import type { RecoveryAdapter, RecoverySurface } from '../../../engine/library';
import { levelled } from '../../../math/attitude';
import { copyPoint } from '../../../math/vectors';
import { isGroundBody } from '../colliders/planet-broadphase';
import { hullForward } from './hull-axes';
import type { PlanetPhysics } from './planet-physics';

/** How high over the ground the hull's corners and the soles are clear of it, m. */
const HULL_CLEARANCE = 0.04;
const SOLE_CLEARANCE = 0.004;

const place = new Vec3();
const way = new Vec3();
const answer = new Vector3();
const turn = new Quaternion();

/** A level heading that is carried over the planet's curve: a sphere has no angle that could stand for it. */
class CarriedHeading {
  readonly forward = new Vector3();
  private readonly up = new Vector3();

  constructor(tank: Body, up: Vec3) {
    levelled(this.forward.copy(hullForward(tank, way)), this.up.copy(up));
    if (this.forward.length() < 1e-5) levelled(this.forward.set(1, 0, 0).applyQuaternion(tank.quaternion), up);
    this.forward.normalize();
  }

  carryTo(up: Vec3, turned: number): void {
    turn.setFromUnitVectors(this.up, answer.copy(up));
    this.up.copy(up);
    levelled(this.forward.applyQuaternion(turn), up).normalize().applyAxisAngle(this.up, turned);
  }
}

/** How the low gear's escape reads a planet's ground. Its answers are reused. */
export function planetRecoveryAdapter(physics: PlanetPhysics, tank: Body): RecoveryAdapter {
  const under: RecoverySurface = { up: new Vec3(), normal: new Vec3(), gap: 0 };
  return {
    steer: () => physics.controls.steer,
    isTerrainBody: isGroundBody,
    terrainClear: (point) => physics.groundDistance(point) >= HULL_CLEARANCE,

    extraHullClear() {
      for (const sole of tank.cellTerrainSolePoints ?? []) {
        if (physics.groundDistance(tank.pointToWorldFrame(copyPoint(sole, place), place)) < SOLE_CLEARANCE)
          return false;
      }
      return true;
    },

    surface() {
      copyPoint(physics.upAt(tank.position, answer), under.up);
      copyPoint(physics.normalTerrain(tank.position, answer), under.normal);
      under.gap = physics.groundDistance(tank.position) * under.normal.dot(under.up);
      return under;
    },

    forward({ up, normal }, turnRate, dt) {
      const { recovery } = physics;
      const heading = recovery.heading instanceof CarriedHeading ? recovery.heading : new CarriedHeading(tank, up);
      recovery.heading = heading;
      heading.carryTo(up, turnRate * dt);
      // Slid along up onto the slope, so that the heading stays the same when seen from above.
      copyPoint(heading.forward, way).addScaledVector(-normal.dot(way) / Math.max(0.03, normal.dot(up)), up, way);
      way.normalize();
      return way;
    },
  };
}
