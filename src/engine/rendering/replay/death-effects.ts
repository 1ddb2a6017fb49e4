import {
  AdditiveBlending,
  BufferAttribute,
  type BufferGeometry,
  DoubleSide,
  IcosahedronGeometry,
  Mesh,
  MeshBasicMaterial,
  RingGeometry,
  type Scene,
  Vector3,
} from 'three';
import type { Point3 } from '../../../math/vectors';

const FLASH_SECONDS = 0.65;
const RING_SECONDS = 1.4;

const glow = (colour: number): MeshBasicMaterial =>
  new MeshBasicMaterial({
    color: colour,
    transparent: true,
    blending: AdditiveBlending,
    side: DoubleSide,
    depthWrite: false,
  });

/** Brightest in its middle: added to the frame, black is nothing. */
function softRing(): BufferGeometry {
  const ring = new RingGeometry(0.85, 1, 24, 2);
  const places = ring.getAttribute('position');
  const colours = new Float32Array(places.count * 3);
  for (let corner = 0; corner < places.count; corner++) {
    const isMiddle = Math.abs(Math.hypot(places.getX(corner), places.getY(corner)) - 0.925) < 0.01;
    colours.fill(isMiddle ? 1 : 0, corner * 3, corner * 3 + 3);
  }
  return ring.setAttribute('color', new BufferAttribute(colours, 3));
}

/** Particles are not recorded: a tank's end gets a flash and a ring of its own. */
export class DeathEffects {
  readonly flash = new Mesh(new IcosahedronGeometry(1, 0), glow(0xffa44a));
  readonly ring = new Mesh(softRing(), glow(0xffd69b));

  constructor(scene: Scene, place: Readonly<Point3>, up: Readonly<Point3>) {
    this.flash.position.copy(place).addScaledVector(up, 2);
    this.ring.position.copy(place).addScaledVector(up, 0.2);
    this.ring.material.vertexColors = true;
    this.ring.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), up);
    scene.add(this.flash, this.ring);
  }

  /** Seconds since the death; negative before it. */
  pose(age: number): void {
    const { flash, ring } = this;
    flash.visible = age >= 0 && age < FLASH_SECONDS;
    flash.scale.setScalar(1 + 12 * Math.max(0, age));
    flash.material.opacity = Math.max(0, 1 - age / FLASH_SECONDS);
    ring.visible = age >= 0 && age < RING_SECONDS;
    ring.scale.setScalar(2 + 24 * Math.max(0, age));
    ring.material.opacity = Math.max(0, 0.75 * (1 - age / RING_SECONDS));
  }

  dispose(): void {
    for (const { geometry, material } of [this.flash, this.ring]) {
      geometry.dispose();
      material.dispose();
    }
  }
}
