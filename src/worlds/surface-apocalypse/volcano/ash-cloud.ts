import { BufferAttribute, BufferGeometry, DynamicDrawUsage, Points, PointsMaterial } from 'three';
import type { Point3 } from '../../../math/vectors';
import { editShaders } from '../../../models/kit/patch-shader';
import type { SummitFrame } from '../summit-frame';

const FLAKES = 450;
/** To every side of the summit, and above it, m. */
const REACH = 120;
const TOP = 100;
/** m/s */
const WIND = { x: 5, y: -3, z: 2, blown: 32 };
const OPACITY = { first: 0.6, usual: 0.52, cleared: 0.12, lossPerSecond: 0.08 };
const CLEARED_FOR = 3; // s

/** Round, and thinning out towards the edge. */
const SOFT_FLAKE = 'diffuseColor.a *= 1.0 - smoothstep(0.1, 0.5, length(gl_PointCoord - 0.5));';

/** Ash that drifts over the summit until the boss's roar blows it away. */
export class AshCloud {
  readonly points: Points<BufferGeometry, PointsMaterial>;
  /** Seconds for which it stays blown away. */
  private ashClear = 0;
  private readonly places = new BufferAttribute(new Float32Array(3 * FLAKES), 3).setUsage(DynamicDrawUsage);

  constructor(summit: Point3, frame: SummitFrame) {
    for (let flake = 0; flake < FLAKES; flake++) {
      this.places.setXYZ(flake, REACH * Math.sin(2.39 * flake), 3 * (flake % 30), REACH * Math.cos(1.73 * flake));
    }
    const material = new PointsMaterial({
      color: 0x68616a,
      size: 1.2,
      transparent: true,
      opacity: OPACITY.first,
      depthWrite: false,
    });
    editShaders(material, 'ash-flakes', {
      fragment: [{ after: '#include <color_fragment>', put: SOFT_FLAKE }],
    });
    this.points = new Points(new BufferGeometry().setAttribute('position', this.places), material);
    this.points.frustumCulled = false;
    frame.frameToWorld(this.points.position.copy(summit));
    this.points.quaternion.copy(frame.pose.quaternion);
  }

  get isCleared(): boolean {
    return this.ashClear > 0;
  }

  blowAway(): void {
    this.ashClear = CLEARED_FOR;
  }

  drift(dt: number): void {
    this.ashClear = Math.max(0, this.ashClear - dt);
    const { places, isCleared } = this;
    const wind = isCleared ? WIND.blown : WIND.x;
    for (let flake = 0; flake < FLAKES; flake++) {
      const x = places.getX(flake) + wind * dt;
      const y = places.getY(flake) + WIND.y * dt;
      const z = places.getZ(flake) + WIND.z * dt;
      places.setXYZ(flake, x > REACH ? -REACH : x, y < 0 ? TOP : y, z > REACH ? -REACH : z);
    }
    places.needsUpdate = true;
    this.points.material.opacity = isCleared ? OPACITY.cleared : OPACITY.usual;
  }

  /** After the victory it fades to nothing. */
  settle(dt: number): void {
    const { material } = this.points;
    material.opacity = Math.max(0, material.opacity - OPACITY.lossPerSecond * dt);
    this.points.visible = material.opacity > 0;
  }
}
