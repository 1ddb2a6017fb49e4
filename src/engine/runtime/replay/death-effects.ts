import {
  AdditiveBlending,
  DoubleSide,
  IcosahedronGeometry,
  Mesh,
  MeshBasicMaterial,
  RingGeometry,
  type Scene,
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

/** Particles are not recorded: a tank's end gets a flash and a ring of its own. */
export class DeathEffects {
  readonly flash = new Mesh(new IcosahedronGeometry(1, 0), glow(0xffa44a));
  readonly ring = new Mesh(new RingGeometry(0.85, 1, 24), glow(0xffd69b));

  constructor(scene: Scene, { x, y, z }: Point3) {
    this.flash.position.set(x, y + 2, z);
    this.ring.position.set(x, y + 0.2, z);
    this.ring.rotation.x = -Math.PI / 2;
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
