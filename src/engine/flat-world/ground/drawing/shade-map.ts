import { type Box2, DataTexture, type Matrix4, RGFormat, Vector2, Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import { smoothed } from '../../../../models/kit/smooth-texture';
import type { MappedLand } from './land-map';

type ShadedGround = Pick<MappedLand, 'half' | 'halfZ' | 'terrainHeight'>;

/** m */
const TEXEL = 1.25;
const SUN = 0;
const SKY = 1;
/** What begins higher over the ground than this takes no sky from it, m. */
const OVERHEAD = 9;
/** The shade at the foot of a thing fades out over so many metres. */
const FOOT = 3.4;
/** Ground that falls away from the sun would stretch a shadow without end: least closing of ray and ground per metre. */
const LEAST_CLOSING = 0.3;

/** A solid as it lies on the ground: its middle and its three half axes. */
const middle = new Vector2();
const axes = [new Vector2(), new Vector2(), new Vector2()] as const;
/** Across each axis: the direction, and how far the solid reaches that way. */
const sides = [new Vector3(), new Vector3(), new Vector3()] as const;
const corner = new Vector2();

/** The whole map from above: where things keep the sun off the ground (red), and where they keep the sky off (green). */
export class ShadeMap {
  readonly texture: DataTexture;
  /** Of the map, m. */
  readonly size: Vector2;
  private readonly shades: Uint8Array;
  private readonly columns: number;
  private readonly rows: number;
  private readonly toSun: Vector3;

  constructor(
    private readonly ground: ShadedGround,
    toSun: Readonly<Vector3>,
  ) {
    this.toSun = toSun.clone().normalize();
    this.size = new Vector2(2 * ground.half, 2 * ground.halfZ);
    this.columns = Math.round(this.size.x / TEXEL);
    this.rows = Math.round(this.size.y / TEXEL);
    this.shades = new Uint8Array(this.columns * this.rows * 2);
    this.texture = smoothed(new DataTexture(this.shades, this.columns, this.rows, RGFormat));
  }

  /** For what is cast from now on. */
  moveSun(toSun: Readonly<Vector3>): void {
    this.toSun.copy(toSun).normalize();
  }

  /** Adds the shade of a box or ball of side 1 in that frame, and widens `touched` by the texels that it may change. */
  cast({ elements }: Matrix4, isRound: boolean, touched: Box2): void {
    const { ground, toSun } = this;
    const [x, y, z] = [elements[12]!, elements[13]!, elements[14]!];
    const over = y - ground.terrainHeight(x, z);
    const tall = Math.abs(elements[1]!) + Math.abs(elements[5]!) + Math.abs(elements[9]!);
    if (over + tall / 2 < 0.5) return;

    const lowness = 1 - Math.max(0, over - tall / 2) / OVERHEAD;
    if (lowness > 0) {
      this.lay(elements, x, z, 0);
      this.fill(SKY, isRound, FOOT, lowness * Math.min(1, (over + tall / 2) / 2.5), touched);
    }

    let way = over / toSun.y;
    for (let pass = 0; pass < 4; pass++) {
      way += (0.8 * (y - way * toSun.y - ground.terrainHeight(x - way * toSun.x, z - way * toSun.z))) / toSun.y;
    }
    const closing = over > 1 && way > 1 ? Math.max(LEAST_CLOSING, over / way) : toSun.y;
    this.lay(elements, x - way * toSun.x, z - way * toSun.z, 1 / closing);
    this.fill(SUN, isRound, TEXEL, 1, touched);
    this.texture.needsUpdate = true;
  }

  /** Takes all shade from these texels. */
  clear({ min, max }: Box2): void {
    for (let row = min.y; row <= max.y; row++) {
      this.shades.fill(0, 2 * (row * this.columns + min.x), 2 * (row * this.columns + max.x + 1));
    }
    this.texture.needsUpdate = true;
  }

  /** `stretch` is how far along the sun's ray a metre of height is carried. */
  private lay(elements: readonly number[], x: number, z: number, stretch: number): void {
    const { toSun, ground } = this;
    middle.set(x + ground.half, z + ground.halfZ);
    for (let index = 0; index < 3; index++) {
      const carried = elements[4 * index + 1]! * stretch;
      axes[index]!.set(
        (elements[4 * index]! - carried * toSun.x) / 2,
        (elements[4 * index + 2]! - carried * toSun.z) / 2,
      );
    }
  }

  /** Darkens the texels under what was laid; its edge is `blur` metres wide. */
  private fill(channel: number, isRound: boolean, blur: number, strength: number, touched: Box2): void {
    const { shades, columns, rows } = this;
    const reachX = reachAlong(1, 0, isRound) + blur / 2;
    const reachZ = reachAlong(0, 1, isRound) + blur / 2;
    const west = Math.max(0, Math.round((middle.x - reachX) / TEXEL));
    const east = Math.min(columns, Math.round((middle.x + reachX) / TEXEL)) - 1;
    const north = Math.max(0, Math.round((middle.y - reachZ) / TEXEL));
    const south = Math.min(rows, Math.round((middle.y + reachZ) / TEXEL)) - 1;
    if (east < west || south < north) return;
    touched.expandByPoint(corner.set(west, north)).expandByPoint(corner.set(east, south));
    for (let index = 0; index < 3; index++) {
      const { x, y } = axes[index]!;
      const length = Math.sqrt(x * x + y * y);
      const side = sides[index]!;
      if (length < 0.01) side.set(1, 0, 0);
      else side.set(-y / length, x / length, 0);
      side.z = reachAlong(side.x, side.y, isRound);
    }
    const [a, b, c] = sides;
    for (let row = north; row <= south; row++) {
      for (let column = west; column <= east; column++) {
        const x = (column + 0.5) * TEXEL - middle.x;
        const z = (row + 0.5) * TEXEL - middle.y;
        const inside = Math.min(
          a.z - Math.abs(a.x * x + a.y * z),
          b.z - Math.abs(b.x * x + b.y * z),
          c.z - Math.abs(c.x * x + c.y * z),
        );
        const shade = 255 * strength * clamp(0.5 + inside / blur, 0, 1);
        const at = 2 * (row * columns + column) + channel;
        if (shade > shades[at]!) shades[at] = shade;
      }
    }
  }
}

/** How far from its middle the laid solid reaches in a direction, m. */
function reachAlong(x: number, z: number, isRound: boolean): number {
  let sum = 0;
  for (const axis of axes) {
    const part = Math.abs(axis.x * x + axis.y * z);
    sum += isRound ? part * part : part;
  }
  return isRound ? 0.85 * Math.sqrt(sum) : sum;
}
