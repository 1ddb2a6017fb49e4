import {
  Color,
  DataTexture,
  EquirectangularReflectionMapping,
  LinearFilter,
  Quaternion,
  RepeatWrapping,
  type Scene,
  SRGBColorSpace,
  Texture,
  type Vector3,
} from 'three';
import type { WorldSupplies } from '../../../../engine/contracts/world-supplies';
import { UP } from '../../../../math/axes';
import { isPositive, lerp } from '../../../../math/scalars';
import { CELL_PALETTE } from '../../../cell-creatures';
import type { PlanetClock } from '../../surface/planet-clock';

interface PanoramaWorld {
  readonly clock: Pick<PlanetClock, 'isRunning'>;
  readonly ctx: { readonly supplies: Pick<WorldSupplies, 'loadTexture'> };
  readonly scene: Scene;
  readonly compact: boolean;
  readonly physics: { readonly elapsed: number };
}

const IMAGE = 'textures/cytoplasm-neurons-v1.webp';
const SIZE = { width: 512, height: 256 };
/** From the zenith down. The palest band lies where the horizon does, a little under the level. */
const GRADIENT = [
  { at: 0, colour: 0x173b61 },
  { at: 0.46, colour: 0x9cc9dd },
  { at: 0.63, colour: 0xbee0e7 },
  { at: 1, colour: 0x315373 },
];

const tilt = new Quaternion();

function paintGradient(): DataTexture {
  const { width, height } = SIZE;
  const pixels = new Uint8Array(4 * width * height).fill(255);
  for (let row = 0; row < height; row++) {
    const down = 1 - (row + 0.5) / height;
    const next = GRADIENT.findIndex(({ at }) => at > down);
    const [from, to] = [GRADIENT[next - 1]!, GRADIENT[next]!];
    const share = (down - from.at) / (to.at - from.at);
    const rgb = [16, 8, 0].map((shift) =>
      Math.round(lerp((from.colour >> shift) & 255, (to.colour >> shift) & 255, share)),
    );
    for (let column = 0; column < width; column++) pixels.set(rgb, 4 * (row * width + column));
  }
  const texture = new DataTexture(pixels, width, height);
  texture.magFilter = texture.minFilter = LinearFilter;
  texture.needsUpdate = true;
  return texture;
}

/** The sky: a gradient over the compact planet, the inside of a cell round the detailed one. */
export class CellPanorama {
  /** False when the picture has failed; the planet can be entered all the same. */
  readonly ready: Promise<boolean>;
  readonly overview = new Color(0x071820);
  readonly fallback = new Color(CELL_PALETTE.background);
  /** s */
  time = 0;
  error: string | null = null;
  texture: Texture | null = null;

  constructor(private readonly world: PanoramaWorld) {
    if (world.compact) {
      this.ready = Promise.resolve(this.take(paintGradient()));
      return;
    }
    const { texture, loaded } = world.ctx.supplies.loadTexture(IMAGE);
    this.ready = loaded.then((isLoaded) => {
      if (!isLoaded) this.error = 'cell panorama failed to load';
      return isLoaded && this.take(texture);
    });
  }

  get loaded(): boolean {
    return this.texture !== null;
  }

  update(dt: number): void {
    if (this.world.clock.isRunning && isPositive(dt)) this.time = this.world.physics.elapsed;
  }

  /** The gradient turns with `up`, so that it lies level wherever one stands. */
  apply({ atlas = false, up = UP }: { atlas?: boolean; up?: Readonly<Vector3> } = {}): void {
    const { scene, compact } = this.world;
    const breathes = !atlas && !compact;
    scene.background = atlas ? this.overview : (this.texture ?? this.fallback);
    scene.backgroundIntensity = breathes ? 0.63 + 0.012 * Math.sin(0.16 * this.time) : 1;
    scene.backgroundBlurriness = breathes ? 0.015 : 0;
    if (compact) scene.backgroundRotation.setFromQuaternion(tilt.setFromUnitVectors(UP, up));
  }

  state() {
    const { time, loaded, error, texture } = this;
    return {
      time,
      loaded,
      error,
      kind: 'intracellular-panorama',
      source: 'imagegen',
      assetUrl: IMAGE,
      width: texture?.width ?? null,
      height: texture?.height ?? null,
      backgroundIsTexture: this.world.scene.background instanceof Texture,
      interactiveObjectsBakedIntoBackground: false,
    };
  }

  dispose(): void {
    this.texture?.dispose();
  }

  private take(texture: Texture): true {
    texture.colorSpace = SRGBColorSpace;
    texture.mapping = EquirectangularReflectionMapping;
    texture.wrapS = RepeatWrapping;
    this.texture = texture;
    this.apply();
    return true;
  }
}
