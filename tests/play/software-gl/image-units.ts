/*
 * Stands in for the texture calls of WebGL and keeps the pixels as floating-point numbers in
 * `Image` objects. `activeTexture` picks a unit and `bindTexture` puts an image there; the calls
 * that set, allocate or fill act on the image of the current unit, so one has to be bound before
 * them. Settings from `pixelStorei` stay in force for later writes. The uploads all end in
 * `write`, which fills the largest level only.
 */
import { DataUtils } from 'three';
import { Image } from './image';

/** Of a cube's images, which are kept as layers. */
export const FIRST_SIDE = 0x8515;
/**
 * Sides of a cube come as numbers, other targets as names: `FIRST_SIDE + 2` is layer 2, a name is
 * layer 0.
 */
export const layerOf = (target: string | number): number => (typeof target === 'number' ? target - FIRST_SIDE : 0);
/**
 * How many numbers the given data has for a texel; a format that isn't listed has four.
 */
const CHANNELS: Readonly<Record<string, number>> = { RED: 1, RG: 2, RGB: 3, DEPTH_COMPONENT: 1, DEPTH_STENCIL: 1 };
type Texels = Uint8Array | Uint16Array | Float32Array;
type Picture = { readonly width: number; readonly height: number; readonly data: Texels };

/** The images that shaders read, and how they get there. */
export class ImageUnits {
  /**
   * By unit; `null` is kept as undefined.
   */
  readonly bound: (Image | undefined)[] = [];
  private readonly unpack = new Map<string, unknown>();
  private unit = 0;

  createTexture = (): Image => new Image();
  activeTexture(unit: number): void {
    this.unit = unit;
  }
  bindTexture(_: string, image: Image | null): void {
    this.bound[this.unit] = image ?? undefined;
  }
  texParameteri(_: string, name: string, value: string): void {
    this.bound[this.unit]!.settings[name] = value;
  }
  pixelStorei(name: string, value: unknown): void {
    this.unpack.set(name, value);
  }
  generateMipmap(): void {
    this.bound[this.unit]!.makeSmaller();
  }
  private allocate(format: string, width: number, height: number, layers = 1): Image {
    const image = this.bound[this.unit]!;
    // Formats that end in F, like `RGBA16F`, hold floating-point numbers and aren't cut off at
    // white.
    image.isBytes = !/F$/.test(format);
    image.isSrgb = format.startsWith('SRGB');
    // A depth has one channel. All else gets four, even if its format has fewer; `write` fills up
    // the rest.
    image.allocate(width, height, layers, format.startsWith('DEPTH') ? 1 : 4);
    return image;
  }
  texStorage2D(target: string, _: number, format: string, width: number, height: number): void {
    // The count of levels isn't needed, as only the largest is made here. A cube gets its six
    // sides as layers.
    this.allocate(format, width, height, target === 'TEXTURE_CUBE_MAP' ? 6 : 1);
  }
  texStorage3D(_: string, __: number, format: string, width: number, height: number, layers: number): void {
    this.allocate(format, width, height, layers);
  }
  texImage2D(target: string | number, level: number, format: string, ...rest: readonly unknown[]): void {
    const [width, height, , channels, type, data] = rest as [number, number, number, string, string, Texels | null];
    if (level > 0) {
      // Room to draw into.
      const image = this.bound[this.unit]!;
      // Builds the whole chain at once, so the calls for the levels after it find theirs in place.
      // Data for a smaller level is not taken.
      if (data === null && !image.levels[level]) image.makeSmaller();
      return;
    }
    // The short form passes a picture that knows its own size; the long one gives width, height
    // and border first.
    if (rest.length === 3) {
      const [given, kind, picture] = rest as [string, string, Picture];
      this.allocate(format, picture.width, picture.height);
      this.write(0, 0, picture.width, picture.height, 0, given, kind, picture);
    } else {
      // All sides of a cube come at once.
      if (!layerOf(target)) this.allocate(format, width, height, typeof target === 'number' ? 6 : 1);
      // The first side has to come before the others, for it makes room for all six. Without data
      // the texels stay 0.
      if (data) this.write(0, 0, width, height, layerOf(target), channels, type, data);
    }
  }
  texSubImage2D(target: string | number, level: number, x: number, y: number, ...rest: readonly unknown[]): void {
    if (level > 0) return;
    if (rest.length === 3) {
      const [format, type, picture] = rest as [string, string, Picture];
      this.write(x, y, picture.width, picture.height, layerOf(target), format, type, picture);
    } else {
      const [width, height, format, type, data] = rest as [number, number, string, string, Texels];
      this.write(x, y, width, height, layerOf(target), format, type, data);
    }
  }
  texSubImage3D(...values: readonly unknown[]): void {
    const [, , x, y, layer, width, height, layers, format, type, data] = values as [
      string,
      number,
      number,
      number,
      number,
      number,
      number,
      number,
      string,
      string,
      Texels,
    ];
    // The data is shared out evenly: 64 numbers for 4 layers are 16 each. `subarray` gives a view
    // and copies nothing.
    const size = data.length / layers;
    for (let one = 0; one < layers; one++) {
      this.write(x, y, width, height, layer + one, format, type, data.subarray(one * size, (one + 1) * size));
    }
  }
  private write(
    x: number,
    y: number,
    width: number,
    height: number,
    layer: number,
    format: string,
    type: string,
    given: Texels | Picture,
  ): void {
    const image = this.bound[this.unit]!;
    const [level] = image.levels;
    const data = 'data' in given ? given.data : given;
    // A stand-in for a canvas: whatever wears it would be black.
    if (data.length === undefined) throw new Error(`A picture of ${width}×${height} without pixels`);
    const given4 = CHANNELS[format] ?? 4;
    // A row length of 0, or none, means that rows are as long as the picture is wide.
    const row = Number(this.unpack.get('UNPACK_ROW_LENGTH')) || width;
    // Counted in texels: 2 rows of 8 and 3 pixels skip 19.
    const skipped =
      Number(this.unpack.get('UNPACK_SKIP_ROWS') ?? 0) * row + Number(this.unpack.get('UNPACK_SKIP_PIXELS') ?? 0);
    const isFlipped = Boolean(this.unpack.get('UNPACK_FLIP_Y_WEBGL'));
    const unit = type === 'UNSIGNED_BYTE' ? 255 : 1;
    for (let line = 0; line < height; line++) {
      // Layers lie one below the other. Flipped, the first line of a picture 4 high goes to row 3.
      const to = (layer * level!.height + y + (isFlipped ? height - 1 - line : line)) * level!.width + x;
      for (let column = 0; column < width; column++) {
        for (let channel = 0; channel < level!.channels; channel++) {
          // Beyond the given channels this finds a neighbouring texel or nothing, which is why the
          // next step asks `channel >= given4` first: missing colours become 0 and a missing alpha
          // 1.
          const from = data[given4 * (skipped + line * row + column) + channel]!;
          let value =
            channel >= given4
              ? Number(channel === 3)
              : type === 'HALF_FLOAT'
                ? DataUtils.fromHalfFloat(from)
                : from / unit;
          // Turns screen values into light, so a stored 0.5 becomes about 0.214. Alpha is left as
          // it is.
          if (image.isSrgb && channel < 3) value = value < 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
          level!.texels[level!.channels * (to + column) + channel] = value;
        }
      }
    }
  }
}
