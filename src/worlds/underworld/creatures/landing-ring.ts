import { Color, DoubleSide, Float32BufferAttribute, Mesh, MeshBasicMaterial, RingGeometry } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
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
  { radius: 0.01, rise: 0, colour: RED, alpha: 0 },
  { radius: 0.935, rise: 0, colour: RED, alpha: 1.1 },
  { radius: 0.94, rise: 0, colour: AMBER, alpha: 1.4 },
  { radius: 1, rise: 0.3, colour: AMBER, alpha: 1.4 },
];

function ringGeometry(): RingGeometry {
  const geometry = new RingGeometry(1, 1, SEGMENTS, CIRCLES.length - 1).rotateX(-Math.PI / 2);
  const corners = geometry.getAttribute('position');
  const colours = new Float32BufferAttribute(4 * corners.count, 4);
  for (let corner = 0; corner < corners.count; corner++) {
    const { radius, colour, alpha } = circleOf(corner);
    corners.setXYZ(corner, radius * corners.getX(corner), 0, radius * corners.getZ(corner));
    colours.setXYZW(corner, colour.r, colour.g, colour.b, alpha);
  }
  return geometry.setAttribute('color', colours);
}

const circleOf = (corner: number) => CIRCLES[Math.floor(corner / (SEGMENTS + 1))]!;

/** Marks where a spider is going to land. */
export class LandingRing extends Mesh<RingGeometry, MeshBasicMaterial> {
  constructor(radius: number) {
    super(ringGeometry(), new MeshBasicMaterial({ vertexColors: true, transparent: true, depthWrite: false }));
    this.material.setValues({ side: DoubleSide, forceSinglePass: true, toneMapped: false });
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
      corners.setY(corner, clamp(height - y, -HIGHEST_STEP, HIGHEST_STEP) + circleOf(corner).rise);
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
