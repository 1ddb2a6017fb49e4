import { Mesh, MeshStandardMaterial, PlaneGeometry, Vector4 } from 'three';
import type { WorldProfile } from '../../../catalogues/maps';

export interface WaterSurface {
  readonly material: MeshStandardMaterial;
  /** Seconds of any steady clock. */
  update(time: number): void;
  /** Lets the water sink round a place; `amount` is 0 to 1. */
  drain(x: number, z: number, amount: number, radius?: number): void;
}

export function createWaterMaterial(): WaterSurface {
  const waterTime = { value: 0 };
  const waterDrain = { value: new Vector4(0, 0, 0, 110) };
  const material = new MeshStandardMaterial({ color: 0x376e83, transparent: true, opacity: 0.88 });
  return {
    material,
    update(time) {
      waterTime.value = time;
    },
    drain(x, z, amount, radius = 110) {
      waterDrain.value.set(x, z, amount, radius);
    },
  };
}

/** The one sheet of water of the flat map; land hides it wherever it rises above 0. */
export function createWaterPlane({ width, depth }: Readonly<WorldProfile>, material: MeshStandardMaterial): Mesh {
  const plane = new Mesh(new PlaneGeometry(2.4 * width, 2.4 * depth, 44, 44).rotateX(-Math.PI / 2), material);
  plane.name = 'water';
  return plane;
}
