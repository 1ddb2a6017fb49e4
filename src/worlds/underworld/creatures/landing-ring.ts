import { Color, Mesh, type MeshBasicMaterial, type RingGeometry } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { ringOfCircles, warningMaterial } from '../../../models/kit/warning-marks';
import { HIGHEST_STEP } from '../movement/walker';

const SEGMENTS = 32;
const LIFT = 0.12; // m
const AMBER = new Color(0xff8d45);
const RED = new Color(0xe01000);

/**
 * Its circles from the middle outwards; `rise` is in m. Amber alone is lost on lit ground, so the inside is red; and
 * the rim stands up, for flat it would be a hair's breadth from the tank's low camera.
 */
const CIRCLES = [
  { radius: 0.01, rise: 0, tint: [...RED, 0] },
  { radius: 0.935, rise: 0, tint: [...RED, 1.1] },
  { radius: 0.94, rise: 0, tint: [...AMBER, 1.4] },
  { radius: 1, rise: 0.3, tint: [...AMBER, 1.4] },
];

/** Marks where a spider is going to land. */
export class LandingRing extends Mesh<RingGeometry, MeshBasicMaterial> {
  constructor(radius: number) {
    super(ringOfCircles(CIRCLES, SEGMENTS), warningMaterial({ vertexColors: true }));
    this.scale.set(radius, 1, radius);
    this.name = 'landing-ring';
    this.visible = false;
  }

  /** It follows the ground: a flat one would be half buried on every slope. */
  layAround({ x, y, z }: Readonly<Point3>, ground: HeightAt): void {
    const corners = this.geometry.getAttribute('position');
    const radius = this.scale.x;
    this.position.set(x, y + LIFT, z);
    for (let corner = 0; corner < corners.count; corner++) {
      const height = ground(x + radius * corners.getX(corner), z + radius * corners.getZ(corner));
      const { rise } = CIRCLES[Math.floor(corner / (SEGMENTS + 1))]!;
      corners.setY(corner, clamp(height - y, -HIGHEST_STEP, HIGHEST_STEP) + rise);
    }
    corners.needsUpdate = true;
    this.geometry.computeBoundingSphere();
    this.visible = true;
    this.pulse(0);
  }

  pulse(seconds: number): void {
    this.material.opacity = 0.45 + 0.25 * Math.sin(18 * seconds);
  }
}
