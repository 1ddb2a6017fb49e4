/*
 * Carries a ground reading through to the player's tank. The reading is merged into one lasting
 * `soil` object, the exposure works out grip and damage from it, and these go on to the context
 * and to `standOn`. Drag becomes a force on the tank's body, so it acts in the physics step that
 * follows. The two module vectors are scratch space, overwritten at each use.
 */
import { Vector3 } from 'three';
import { drySoil, GroundExposure } from '../../../engine/library';
import { levelled } from '../../../math/attitude';
import { type PlanetGun, SphereDriver, surfaceFrame, type TankOnSphere } from '../../planet-trajectory';
import type { GlobeHost, GroundReading } from './collaborators';

interface GlobeDriverParts extends Pick<GlobeHost, 'ctx' | 'physics'> {
  tank: TankOnSphere;
  gun: PlanetGun;
}

const FLOOD = { source: 'environment', ammo: { id: 'flood' } } as const;

const up = new Vector3();
const motion = new Vector3();

/** The player's tank on the globe: its controls, what the ground does to it, and its model. */
export class GlobeDriver extends SphereDriver<GlobeDriverParts> {
  readonly soil = drySoil('ЗЕМЛЯ');
  private readonly exposure = new GroundExposure();

  /** Under the helicopter the tank is not flooded. */
  feelGround(dt: number, ground: GroundReading, isCarried: boolean): void {
    const { ctx, physics } = this.parts;
    const { player, spec } = ctx;
    const { soil } = this;
    const { immersion, drag = 0 } = ground;
    // `Object.assign` returns `soil` itself, so `depth` is set last and wins over any `depth` in
    // the reading.
    Object.assign(soil, ground).depth = immersion;
    const felt = this.exposure.update(dt, soil, Math.abs(player.sp), this.controls.throttle, spec.mud);
    Object.assign(soil, felt);
    if (felt.damage > 0 && player.alive && !isCarried) ctx.damage(felt.damage, 'ЗАТОПЛЕНИЕ', FLOOD);
    if (drag > 0 && physics.vehicle.wheelInfos.some(isOnGround)) this.holdBack(drag);
    this.standOn(dt, felt.grip, immersion);
  }

  /** Turns the standing tank on the spot. */
  face(forward: Vector3): void {
    const { physics } = this.parts;
    const { tank } = physics;
    const { x, y, z, w } = surfaceFrame(physics.normalTerrain(tank.position), forward).quaternion;
    // The previous and interpolated orientations are set too, or the tank would be drawn swinging
    // round from its old heading.
    for (const turn of [tank.quaternion, tank.previousQuaternion, tank.interpolatedQuaternion, tank.initQuaternion]) {
      turn.set(x, y, z, w);
    }
    tank.updateInertiaWorld(true);
    tank.aabbNeedsUpdate = true;
  }

  /** `drag` in 1/s, against the motion along the ground. */
  private holdBack(drag: number): void {
    const { physics } = this.parts;
    const { force, mass, velocity, position } = physics.tank;
    // Force is mass × drag × speed, so the slowing doesn't depend on mass: drag 0.5 at 10 m/s
    // takes off 5 m/s².
    levelled(motion.copy(velocity), physics.upAt(position, up)).multiplyScalar(mass * drag);
    force.set(force.x - motion.x, force.y - motion.y, force.z - motion.z);
  }
}

function isOnGround({ isInContact }: { isInContact: boolean }): boolean {
  return isInContact;
}
