import { AmbientLight, DirectionalLight, HemisphereLight, Quaternion, type Scene, Vector3 } from 'three';
import type { SurfaceFrame } from '../../../engine/contracts/spherical-surface';
import { UP } from '../../../math/axes';
import { surfaceFrame } from '../../planet-trajectory';

/** Where the sun stands from its target, in metres along the axes of the surface's frame there. */
type SunStand = Readonly<Record<'up' | 'right' | 'forward', number>>;

export interface DaylightOptions {
  ambient: number;
  stand: SunStand;
  /** Texels along a side. */
  shadowSize: number;
}

export const PLAY_SUN: SunStand = { up: 105, right: -50, forward: 35 };
/** To each side of the sun's target, m. */
const SHADOW_REACH = 55;

const across = new Vector3();
const along = new Vector3();
const moved = new Vector3();
const aimed = new Vector3();
const turn = new Quaternion();

/** From a place to the sun over it, m. */
export function sunOver({ up, right, forward }: SurfaceFrame, stand: SunStand, out: Vector3): Vector3 {
  out.copy(up).multiplyScalar(stand.up);
  return out.addScaledVector(right, stand.right).addScaledVector(forward, stand.forward);
}

/** It is always day where one looks: sun, sky light and reflections go round the planet with the view. */
export class Daylight {
  readonly hemi = new HemisphereLight(0xd9ecff, 0x656647, 1.25);
  readonly sun = new DirectionalLight(0xfff0d2, 2.3);
  /** Unit vector. */
  readonly toSun = new Vector3(0, 1, 0);
  readonly frame = surfaceFrame(UP);

  constructor(
    private readonly scene: Scene,
    private readonly centre: Vector3,
    private readonly options: DaylightOptions,
  ) {
    const { shadow } = this.sun;
    shadow.mapSize.setScalar(options.shadowSize);
    shadow.normalBias = 0.015;
    shadow.bias = -0.00015;
    shadow.camera.left = shadow.camera.bottom = -SHADOW_REACH;
    shadow.camera.right = shadow.camera.top = SHADOW_REACH;
    shadow.camera.near = 1;
    shadow.camera.far = 350;
    scene.add(new AmbientLight(0xc7d0c0, options.ambient), this.hemi, this.sun, this.sun.target);
  }

  follow(focus: Vector3): void {
    const { sun, frame, toSun } = this;
    surfaceFrame(focus, undefined, this.centre, frame);
    const distance = sunOver(frame, this.options.stand, toSun).length();
    toSun.divideScalar(distance);
    this.aimAt(focus);
    sun.position.copy(sun.target.position).addScaledVector(toSun, distance);
    sun.shadow.camera.up.copy(frame.forward);
    this.hemi.position.copy(frame.up);
    this.scene.environmentRotation.setFromQuaternion(turn.setFromUnitVectors(UP, frame.up));
  }

  /** The target moves by whole texels of the shadow map, or the edges of all shadows would swim while the tank drives. */
  private aimAt(focus: Vector3): void {
    const { position } = this.sun.target;
    const texel = (2 * SHADOW_REACH) / this.options.shadowSize;
    across.crossVectors(this.frame.forward, this.toSun).normalize();
    along.crossVectors(this.toSun, across);
    moved.subVectors(focus, position);
    const rest = (axis: Vector3): number => Math.round(moved.dot(axis) / texel) * texel - moved.dot(axis);
    aimed.copy(focus).addScaledVector(across, rest(across)).addScaledVector(along, rest(along));
    if (Number.isFinite(aimed.x)) position.copy(aimed);
  }
}
