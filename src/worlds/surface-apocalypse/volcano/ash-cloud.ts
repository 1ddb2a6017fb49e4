/*
 * Keeps a box of drifting points around the summit, in the summit frame's own axes. Each call of
 * drift moves the flakes and wraps those that leave the box. A timer started by blowAway makes the
 * wind stronger and the ash thinner until drift has counted it down. The fade in settle starts
 * from the opacity that drift last wrote, and a later drift would overwrite it.
 */
import { DynamicDrawUsage } from 'three';
import { Specks } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';
import type { SummitFrame } from '../summit-frame';

const FLAKES = 450;
/** To every side of the summit, and above it, m. */
const REACH = 120;
const TOP = 100;
/** m/s */
const WIND = { x: 5, y: -3, z: 2, blown: 32 };
const OPACITY = { first: 0.6, usual: 0.52, cleared: 0.12, lossPerSecond: 0.08 };
const CLEARED_FOR = 3; // s

/** Ash that drifts over the summit until the boss's roar blows it away. */
export class AshCloud {
  readonly flakes = new Specks(new Float32Array(3 * FLAKES), {
    size: 1.2,
    core: 0.2,
    color: 0x68616a,
    opacity: OPACITY.first,
  });
  /** Seconds for which it stays blown away. */
  private ashClear = 0;

  constructor(summit: Point3, frame: SummitFrame) {
    const { flakes } = this;
    for (let flake = 0; flake < FLAKES; flake++) {
      // Sines of unrelated steps scatter the flakes without a random source. Heights run from 0 to
      // 87 m in steps of 3, so all start below TOP.
      flakes.places.setXYZ(flake, REACH * Math.sin(2.39 * flake), 3 * (flake % 30), REACH * Math.cos(1.73 * flake));
    }
    flakes.places.setUsage(DynamicDrawUsage);
    flakes.frustumCulled = false;
    frame.frameToWorld(flakes.position.copy(summit));
    flakes.quaternion.copy(frame.pose.quaternion);
  }

  get isCleared(): boolean {
    return this.ashClear > 0;
  }

  blowAway(): void {
    this.ashClear = CLEARED_FOR;
  }

  drift(dt: number): void {
    this.ashClear = Math.max(0, this.ashClear - dt);
    const { isCleared } = this;
    const { places, material } = this.flakes;
    const wind = isCleared ? WIND.blown : WIND.x;
    for (let flake = 0; flake < FLAKES; flake++) {
      const x = places.getX(flake) + wind * dt;
      const y = places.getY(flake) + WIND.y * dt;
      const z = places.getZ(flake) + WIND.z * dt;
      // Only the far edges in x and z are tested, because the wind blows towards positive x and z.
      places.setXYZ(flake, x > REACH ? -REACH : x, y < 0 ? TOP : y, z > REACH ? -REACH : z);
    }
    places.needsUpdate = true;
    material.opacity = isCleared ? OPACITY.cleared : OPACITY.usual;
  }

  /** After the victory it fades to nothing. */
  settle(dt: number): void {
    // The opacity itself holds the progress: from 0.52 the fade takes 6.5 s.
    const { material } = this.flakes;
    material.opacity = Math.max(0, material.opacity - OPACITY.lossPerSecond * dt);
    this.flakes.visible = material.opacity > 0;
  }
}
