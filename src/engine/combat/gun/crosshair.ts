import { type PerspectiveCamera, Vector3 } from 'three';
import type { Triple } from '../../../math/vectors';
import type { PageHost } from '../../contracts/page-host';
import type { LaserControl, ShotLaunch } from '../../contracts/sub-world';
import type { HeightfieldWorld } from '../../contracts/worlds/heightfield-world';
import type { SphericalWorld } from '../../contracts/worlds/spherical-world';
import { placeOnScreen } from '../../page/screen-place';
import { isLaserShining } from '../laser/nuclear-laser';
import type { AimMarks } from './aim-marks';

/** The worlds that the player can be in, as far as aiming goes. */
export interface AimedWorlds {
  readonly heightfield?: HeightfieldWorld;
  readonly spherical?: SphericalWorld;
}

interface CrosshairContext {
  page: Pick<PageHost, 'style'>;
  camera: PerspectiveCamera;
  marks: AimMarks;
  layers: AimedWorlds;
  /** The laser of the world that the player is in. */
  laser(): LaserControl;
  /** Muzzle and barrel as they are now. */
  laserLaunch(): ShotLaunch;
}

const CROSSHAIR = 'cross';
/** Where the gun points when nothing better is known, m ahead of the muzzle. */
const AHEAD = 80;
/** A mark may stand a little outside of the frame. */
const EDGE = 1.15;
const MIDDLE = { x: 0, y: 0 };

const point = new Vector3();

/** Keeps the crosshair on what the gun is going to hit. */
export class Crosshair {
  constructor(private readonly ctx: CrosshairContext) {}

  updateCrosshair(): void {
    const { marks, laserLaunch } = this.ctx;
    if (this.findSight() && this.place(EDGE)) return;
    if (marks.aimRing.visible) {
      point.copy(marks.aimRing.position);
      if (this.place(EDGE)) return;
    }
    const { origin, direction } = laserLaunch();
    point.copy(origin).addScaledVector(direction, AHEAD);
    if (!this.place(Number.POSITIVE_INFINITY)) placeOnScreen(this.ctx.page, CROSSHAIR, MIDDLE);
  }

  /** What the laser or a spherical world's own sight is on. */
  private findSight(): boolean {
    const { camera, laser, layers } = this.ctx;
    const weapon = laser();
    const { target } = isLaserShining(weapon) ? (weapon.state() as { target?: { position?: Triple } }) : {};
    const sight = target?.position ?? layers.spherical?.sight(camera.position)?.point;
    if (!sight) return false;
    point.fromArray(sight);
    return true;
  }

  /** Puts the mark over `point`; false when the camera does not see it within the edge. */
  private place(edge: number): boolean {
    const { x, y, z } = point.project(this.ctx.camera);
    if (!(z > -1 && z < 1) || Math.abs(x) > edge || Math.abs(y) > edge) return false;
    placeOnScreen(this.ctx.page, CROSSHAIR, point);
    return true;
  }
}
