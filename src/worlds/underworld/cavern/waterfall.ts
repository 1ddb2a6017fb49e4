import {
  DataTexture,
  DoubleSide,
  InstancedMesh,
  MeshBasicMaterial,
  Object3D,
  PlaneGeometry,
  RepeatWrapping,
  SRGBColorSpace,
} from 'three';
import { smoothed } from '../../../models/kit/smooth-texture';

const STRANDS = 12;
export const WATERFALL = { x: -10, z: -103, radius: 8 } as const; // m
const TURN_RATE = 0.035; // rad/s
/** Pictures per second, and over the whole fall: the water drops some 20 m/s. */
const FLOW = 0.7;
const REPEATS = 9;
const TEXELS = { across: 32, down: 128 } as const;

/** Strands of water in a ring, from the shaft down to the floor. */
export class Waterfall {
  readonly mesh: InstancedMesh;
  private readonly texture = strandTexture();

  constructor(roof: number) {
    const material = new MeshBasicMaterial({
      map: this.texture,
      color: 0x8ed6df,
      opacity: 0.45,
      transparent: true,
      side: DoubleSide,
      forceSinglePass: true,
      depthWrite: false,
    });
    this.mesh = new InstancedMesh(new PlaneGeometry(1, roof - 8), material, STRANDS);
    const strand = new Object3D();
    for (let index = 0; index < STRANDS; index++) {
      strand.rotation.y = (2 * Math.PI * index) / STRANDS;
      strand.position.setFromCylindricalCoords(WATERFALL.radius, strand.rotation.y, 0);
      strand.scale.x = 0.45 + 0.18 * (index % 3);
      strand.updateMatrix();
      this.mesh.setMatrixAt(index, strand.matrix);
    }
    this.mesh.name = 'waterfall';
    this.mesh.position.set(WATERFALL.x, roof / 2, WATERFALL.z);
  }

  update(clock: number): void {
    this.mesh.rotation.y = TURN_RATE * clock;
    this.texture.offset.y = -FLOW * clock;
  }
}

/** Bright in the middle and clear at the edges, in bands along the fall. */
function strandTexture(): DataTexture {
  const { across, down } = TEXELS;
  const texels = new Uint8Array(4 * across * down);
  for (let row = 0; row < down; row++) {
    const band = 0.25 + 0.75 * Math.max(0, Math.sin(0.28 * row + 3 * Math.sin(0.057 * row)));
    for (let column = 0; column < across; column++) {
      const middle = (1 - 2 * Math.abs(column / (across - 1) - 0.5)) ** 2;
      texels.set([175, 228, 240, Math.round(150 * middle * band)], 4 * (row * across + column));
    }
  }
  const texture = smoothed(new DataTexture(texels, across, down));
  texture.colorSpace = SRGBColorSpace;
  texture.wrapT = RepeatWrapping;
  // Its rows run downwards, so that a falling offset carries them down.
  texture.repeat.y = -REPEATS;
  return texture;
}
