/** Smooth noise in -1..1 over a lattice of unit cells; it repeats after `period` cells, a power of two, on every axis. */
export class LatticeNoise {
  private readonly steps = new Uint8Array(512);

  private readonly mask: number;

  constructor(random: () => number, period = 256) {
    this.mask = period - 1;
    const order = Array.from({ length: 256 }, (_, index) => index);
    for (let index = 255; index > 0; index--) {
      const other = Math.floor(random() * (index + 1));
      [order[index], order[other]] = [order[other]!, order[index]!];
    }
    for (let index = 0; index < 512; index++) this.steps[index] = order[index & 255]!;
  }

  at(x: number, y: number, z: number): number {
    const { mask } = this;
    const cx = Math.floor(x);
    const cy = Math.floor(y);
    const cz = Math.floor(z);
    const fx = x - cx;
    const fy = y - cy;
    const fz = z - cz;
    const u = fade(fx);
    const v = fade(fy);
    const w = fade(fz);
    const x0 = cx & mask;
    const x1 = (cx + 1) & mask;
    const y0 = cy & mask;
    const y1 = (cy + 1) & mask;
    const z0 = cz & mask;
    const z1 = (cz + 1) & mask;
    return mix(
      mix(
        mix(this.corner(x0, y0, z0, fx, fy, fz), this.corner(x1, y0, z0, fx - 1, fy, fz), u),
        mix(this.corner(x0, y1, z0, fx, fy - 1, fz), this.corner(x1, y1, z0, fx - 1, fy - 1, fz), u),
        v,
      ),
      mix(
        mix(this.corner(x0, y0, z1, fx, fy, fz - 1), this.corner(x1, y0, z1, fx - 1, fy, fz - 1), u),
        mix(this.corner(x0, y1, z1, fx, fy - 1, fz - 1), this.corner(x1, y1, z1, fx - 1, fy - 1, fz - 1), u),
        v,
      ),
      w,
    );
  }

  /** Octaves of half the height and twice the frequency each; the sum stays in about -1..1. */
  octaves(x: number, y: number, z: number, count: number): number {
    let sum = 0;
    let height = 1;
    let total = 0;
    let scale = 1;
    for (let octave = 0; octave < count; octave++) {
      sum += height * this.at(x * scale, y * scale, z * scale);
      total += height;
      height /= 2;
      scale *= 2;
    }
    return sum / total;
  }

  /** The slope at a lattice point, along one of twelve directions, times the way from there. */
  private corner(cx: number, cy: number, cz: number, x: number, y: number, z: number): number {
    const { steps } = this;
    const direction = steps[steps[(steps[cx]! + cy) & 511]! + cz]! & 15;
    const a = direction < 8 ? x : y;
    const b = direction < 4 ? y : direction === 12 || direction === 14 ? x : z;
    return (direction & 1 ? -a : a) + (direction & 2 ? -b : b);
  }
}

const fade = (t: number): number => t * t * t * (t * (t * 6 - 15) + 10);
const mix = (a: number, b: number, share: number): number => a + (b - a) * share;
