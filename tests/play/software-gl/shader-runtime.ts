import { Matrix2, Matrix3, Matrix4 } from 'three';
import type { Image } from './image';

const matrices = { 2: new Matrix2(), 3: new Matrix3(), 4: new Matrix4() };

/** What changes by nothing has no direction. */
const SLIGHT = 1e-3;

/** Whose pixel is being reckoned: the one that is drawn, or its neighbour, which only tells how fast things change. */
export type Turn = 'pixel' | 'right' | 'above';

/** What a translated shader can't do by itself: reading images, and asking how something changes from pixel to pixel. */
export class ShaderRuntime {
  readonly answer = new Float64Array(16);
  /** By texture unit. */
  images: readonly (Image | undefined)[] = [];
  turn: Turn = 'pixel';
  private layer = 0;
  private right = new Float64Array(0);
  private above = new Float64Array(0);
  /** Neighbours answer by the last pixel. */
  private across = new Float64Array(0);
  private up = new Float64Array(0);

  begin(sites: number): void {
    this.turn = 'pixel';
    if (this.right.length < sites) {
      this.right = new Float64Array(sites);
      this.above = new Float64Array(sites);
      this.across = new Float64Array(sites);
      this.up = new Float64Array(sites);
    }
    // The first pixel must not depend on what was drawn before, nor be the same as its neighbours.
    for (let site = 0; site < sites; site++) {
      this.across[site] = SLIGHT * (1 + (site % 3));
      this.up[site] = SLIGHT * (1 + ((2 * site) % 5));
    }
  }

  dFdx(site: number, value: number): number {
    this.note(site, value);
    return this.across[site]!;
  }

  dFdy(site: number, value: number): number {
    this.note(site, value);
    return this.up[site]!;
  }

  fwidth(site: number, value: number): number {
    this.note(site, value);
    return Math.abs(this.across[site]!) + Math.abs(this.up[site]!);
  }

  texture2D(unit: number, site: number, u: number, v: number, bias = 0): void {
    const image = this.images[unit];
    this.note(site, u);
    this.note(site + 1, v);
    const { across, up } = this;
    this.readImage(image, u, v, bias + detailOf(image, across[site]!, across[site + 1]!, up[site]!, up[site + 1]!));
  }

  texture2DArray(unit: number, site: number, u: number, v: number, layer: number): void {
    this.layer = Math.round(layer);
    this.texture2D(unit, site, u, v);
    this.layer = 0;
  }

  textureCube(unit: number, _site: number, x: number, y: number, z: number): void {
    this.textureLodCube(unit, x, y, z, 0);
  }

  /** The side of a cube that a direction meets; its turn is that of the graphics card. */
  textureLodCube(unit: number, x: number, y: number, z: number, detail: number): void {
    const [ofX, ofY, ofZ] = [Math.abs(x), Math.abs(y), Math.abs(z)];
    const away = Math.max(ofX, ofY, ofZ);
    const [side, across, up] =
      away === ofX
        ? [x > 0 ? 0 : 1, x > 0 ? -z : z, -y]
        : away === ofY
          ? [y > 0 ? 2 : 3, x, y > 0 ? z : -z]
          : [z > 0 ? 4 : 5, z > 0 ? x : -x, -y];
    this.layer = side;
    this.readImage(this.images[unit], 0.5 + (0.5 * across) / away, 0.5 + (0.5 * up) / away, detail);
    this.layer = 0;
  }

  textureGrad2D(unit: number, u: number, v: number, ...change: readonly [number, number, number, number]): void {
    const image = this.images[unit];
    this.readImage(image, u, v, detailOf(image, ...change));
  }

  textureLod2D(unit: number, u: number, v: number, detail: number): void {
    this.readImage(this.images[unit], u, v, detail);
  }

  texelFetch2D(unit: number, x: number, y: number, detail: number): void {
    this.images[unit]?.fetch(x, y, 0, detail, this.answer);
  }

  texelFetch2DArray(unit: number, x: number, y: number, layer: number, detail: number): void {
    this.images[unit]?.fetch(x, y, layer, detail, this.answer);
  }

  textureSize2D(unit: number, detail: number): void {
    const { width = 1, height = 1 } = this.images[unit]?.levels[detail] ?? {};
    this.answer[0] = width;
    this.answer[1] = height;
  }

  shadow(unit: number, u: number, v: number, depth: number): number {
    return this.images[unit]?.compare(u, v, depth) ?? 1;
  }

  inverse(side: 2 | 3 | 4, numbers: readonly number[]): void {
    if (side === 2) {
      const [a, b, c, d] = numbers as [number, number, number, number];
      const area = a * d - b * c;
      this.answer.set([d / area, -b / area, -c / area, a / area]);
    } else this.answer.set(matrices[side].fromArray(numbers).invert().elements);
  }

  determinant(side: 2 | 3 | 4, numbers: readonly number[]): void {
    const [a, b, c, d] = numbers as [number, number, number, number];
    this.answer[0] = side === 2 ? a * d - b * c : matrices[side].fromArray(numbers).determinant();
  }

  private note(site: number, value: number): void {
    if (this.turn === 'right') this.right[site] = value;
    else if (this.turn === 'above') this.above[site] = value;
    else {
      this.across[site] = this.right[site]! - value;
      this.up[site] = this.above[site]! - value;
    }
  }

  private readImage(image: Image | undefined, u: number, v: number, detail: number): void {
    if (image) image.read(u, v, this.layer, detail, this.answer);
    else this.answer.set([0, 0, 0, 1]);
  }
}

/** The level at which a texel is as large as a pixel. */
function detailOf(image: Image | undefined, acrossU: number, acrossV: number, upU: number, upV: number): number {
  const { width = 1, height = 1 } = image?.levels[0] ?? {};
  return Math.log2(Math.max(Math.hypot(acrossU * width, acrossV * height), Math.hypot(upU * width, upV * height)));
}
