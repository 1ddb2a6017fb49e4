import { Vector3 } from 'three';
import { drySoil } from '../../../engine/library';
import { copyPoint, type Triple } from '../../../math/vectors';
import {
  type LocationSurface,
  type PlanetLocations,
  SphereDriver,
  type SphereDriverParts,
  surfaceFrame,
} from '../../planet-trajectory';

interface PlanetDriverParts extends SphereDriverParts {
  locations: PlanetLocations;
}

/** Of a tank that arrives, rad. */
export const FIRST_AIM = { ty: 0, elev: 0.08 };
/** A tank that is put down falls this far, m. */
const DROP = 0.14;

/** The player's tank on the membrane. Nothing here floods it or bogs it down. */
export class PlanetDriver extends SphereDriver<PlanetDriverParts> {
  readonly soil = drySoil('МЕМБРАНА');
  /** Under the tank, in the last step. */
  surface: LocationSurface = this.parts.locations.surface(this.parts.physics.rootPosition());

  /** In a macrophage's arms the tank only turns. */
  override readControls(isDriven: boolean, isHeld = false): void {
    super.readControls(isDriven);
    if (isHeld) this.controls = { throttle: 0, steer: this.controls.steer, brake: true };
  }

  feelGround(dt: number): void {
    const { soil, parts } = this;
    this.surface = parts.locations.surface(parts.ctx.player.pos);
    const { grip, immersion } = this.surface;
    soil.name = immersion > 0 ? 'ЦИТОПЛАЗМА' : 'МЕМБРАНА';
    soil.grip = grip;
    // No depth beside it: from that the HUD would count the seconds to a flood.
    soil.water = immersion;
    this.standOn(dt, grip, immersion);
  }

  /** False, and nothing moves, for a direction that is none. */
  putDown(direction: Triple, forward: Triple | null): boolean {
    const { ctx, physics, tank } = this.parts;
    const body = physics.tank;
    const up = new Vector3(...direction).normalize();
    const heading = forward ? new Vector3(...forward) : undefined;
    if (!(up.lengthSq() > 0.5 && Number.isFinite(heading?.length() ?? 0))) return false;
    const { x, y, z, w } = surfaceFrame(physics.terrain.normalAt(up), heading).quaternion;
    copyPoint(physics.surfacePoint(up, physics.rootOffset + DROP), body.position);
    body.quaternion.set(x, y, z, w);
    body.previousPosition.copy(body.position);
    body.previousQuaternion.copy(body.quaternion);
    body.velocity.setZero();
    body.angularVelocity.setZero();
    body.updateInertiaWorld(true);
    body.aabbNeedsUpdate = true;
    body.wakeUp();
    Object.assign(ctx.player, FIRST_AIM);
    tank.forgetHeading();
    this.jumped();
    return true;
  }
}
