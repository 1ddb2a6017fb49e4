import {
  BufferAttribute,
  DataTexture,
  DoubleSide,
  LatheGeometry,
  LinearFilter,
  Mesh,
  MeshBasicMaterial,
  RepeatWrapping,
  SRGBColorSpace,
  Vector2,
  Vector3,
} from 'three';
import { xorshift32 } from '../../../math/random-streams';
import { lerp, smoothRamp } from '../../../math/scalars';

const COLUMNS = 96;
const ROWS = 12;
/** How far the water falls, how far inwards it shoots, and how wide its foam lies on the sea; m. */
const FALL = 22;
const THROW = 4.5;
const LIP = 2.5;
/** Lengths of the picture in a second. */
const FLOW = 0.7;
const STREAKS = { across: 64, down: 8, repeats: 4 };
const FOAM = [236, 248, 250] as const;
const WATER = [58, 138, 178] as const;

/** The sea pouring over the edge of its drained cap, which would else be a hole cut into a sheet. */
export class SeaFall {
  readonly mesh: Mesh<LatheGeometry, MeshBasicMaterial>;
  private readonly streaks = streakTexture();

  /** In the gate's frame, where the sea lies `sag` metres down at the edge; no water comes from where it is dry. */
  constructor(radius: number, sag: number, isSea: (edge: Vector3) => boolean) {
    const profile = Array.from({ length: ROWS }, (_, row) => {
      const flown = (row - 1) / (ROWS - 2);
      return row === 0
        ? new Vector2(radius + LIP, 0.1 - sag)
        : new Vector2(radius - THROW * flown, 0.25 - sag - FALL * flown ** 2);
    });
    const geometry = new LatheGeometry(profile, COLUMNS);
    const places = geometry.getAttribute('position');
    const colours = new Float32Array(4 * places.count);
    const edge = new Vector3();
    for (let column = 0; column <= COLUMNS; column++) {
      const isWet = isSea(edge.fromBufferAttribute(places, column * ROWS));
      for (let row = 0; row < ROWS; row++) {
        const light = lerp(1.25, 0.55, row / ROWS);
        colours.set([light, light, light, isWet && row > 0 ? 0.94 : 0], 4 * (column * ROWS + row));
      }
    }
    geometry.setAttribute('color', new BufferAttribute(colours, 4));
    this.mesh = new Mesh(
      geometry,
      new MeshBasicMaterial({
        map: this.streaks,
        vertexColors: true,
        transparent: true,
        depthWrite: false,
        side: DoubleSide,
        forceSinglePass: true,
      }),
    );
    // After the sea, before the smoke.
    this.mesh.renderOrder = -2;
    this.mesh.userData.projectilePassThrough = true;
  }

  /** Seconds since the ice broke. */
  show(clock: number): void {
    this.streaks.offset.y = -FLOW * clock;
  }

  dispose(): void {
    for (const owned of [this.mesh.geometry, this.mesh.material, this.streaks]) owned.dispose();
  }
}

function streakTexture(): DataTexture {
  const { across, down, repeats } = STREAKS;
  const random = xorshift32(0x5eaf411);
  const strands = Array.from({ length: across }, random);
  const pixels = new Uint8Array(4 * across * down);
  for (let texel = 0; texel < across * down; texel++) {
    const foam = smoothRamp(0.55 * strands[texel % across]! + 0.65 * random() - 0.15);
    pixels.set([...WATER.map((water, channel) => lerp(water, FOAM[channel]!, foam)), 255], 4 * texel);
  }
  const texture = new DataTexture(pixels, across, down);
  texture.colorSpace = SRGBColorSpace;
  texture.wrapS = RepeatWrapping;
  texture.wrapT = RepeatWrapping;
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearFilter;
  texture.repeat.set(repeats, 1);
  texture.needsUpdate = true;
  return texture;
}
