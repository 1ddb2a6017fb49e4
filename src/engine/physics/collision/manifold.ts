/**
 * Surfaces this close already make a contact, which only slows them down: a body at rest keeps all its feet, even while
 * it trembles by less than anybody sees, m.
 */
export const NEAR = 0.02;
/** More points than any two shapes of the game offer at once. */
const CAPACITY = 128;
/** More contacts than four add work for the solver and nothing to see. */
const MOST_CONTACTS = 4;

/**
 * Contact manifold with point reduction. The points at which two shapes overlap, before the few that will hold them
 * apart are chosen. All vectors are in one frame of the finder's choice.
 */
export class Manifold {
  count = 0;
  readonly x = new Float64Array(CAPACITY);
  readonly y = new Float64Array(CAPACITY);
  readonly z = new Float64Array(CAPACITY);
  /** Unit normal of the surface that pushes back. */
  readonly nx = new Float64Array(CAPACITY);
  readonly ny = new Float64Array(CAPACITY);
  readonly nz = new Float64Array(CAPACITY);
  /** m; below 0 while the surfaces are apart. */
  readonly depth = new Float64Array(CAPACITY);
  /** Indices of the chosen points. */
  readonly chosen = new Int32Array(MOST_CONTACTS);

  clear(): void {
    this.count = 0;
  }

  /** A place for one more point, for those that fill in the numbers themselves. */
  next(): number {
    if (this.count < CAPACITY) this.count++;
    return this.count - 1;
  }

  add(x: number, y: number, z: number, nx: number, ny: number, nz: number, depth: number): void {
    const at = this.next();
    this.x[at] = x;
    this.y[at] = y;
    this.z[at] = z;
    this.nx[at] = nx;
    this.ny[at] = ny;
    this.nz[at] = nz;
    this.depth[at] = depth;
  }

  /** Picks the points that carry a body best: wide apart, so that it neither rocks nor creeps. Returns their number. */
  choose(): number {
    const { count, chosen } = this;
    if (count <= MOST_CONTACTS) {
      for (let at = 0; at < count; at++) chosen[at] = at;
      return count;
    }
    const first = this.outermost();
    const second = this.farthestFrom(first);
    chosen[0] = first;
    chosen[1] = second;
    return this.chooseSides(first, second);
  }

  /** Far from the middle and deep: a corner that stands on the ground, never the middle of an edge. */
  private outermost(): number {
    let cx = 0;
    let cy = 0;
    let cz = 0;
    for (let at = 0; at < this.count; at++) {
      cx += this.x[at]! / this.count;
      cy += this.y[at]! / this.count;
      cz += this.z[at]! / this.count;
    }
    let best = 0;
    let most = -1;
    for (let at = 0; at < this.count; at++) {
      const dx = this.x[at]! - cx;
      const dy = this.y[at]! - cy;
      const dz = this.z[at]! - cz;
      const depth = this.depth[at]! + NEAR;
      const weight = (dx * dx + dy * dy + dz * dz) * depth * depth;
      if (weight > most) {
        most = weight;
        best = at;
      }
    }
    return best;
  }

  private farthestFrom(point: number): number {
    let best = point === 0 ? 1 : 0;
    let most = -1;
    for (let at = 0; at < this.count; at++) {
      const dx = this.x[at]! - this.x[point]!;
      const dy = this.y[at]! - this.y[point]!;
      const dz = this.z[at]! - this.z[point]!;
      const square = dx * dx + dy * dy + dz * dz;
      if (square > most) {
        most = square;
        best = at;
      }
    }
    return best;
  }

  /** The point farthest out on either side of the line between the first two. */
  private chooseSides(first: number, second: number): number {
    const { x, y, z, nx, ny, nz, chosen } = this;
    const ax = x[first]!;
    const ay = y[first]!;
    const az = z[first]!;
    const bx = x[second]! - ax;
    const by = y[second]! - ay;
    const bz = z[second]! - az;
    // Across the line, in the plane of the surface.
    const sx = ny[first]! * bz - nz[first]! * by;
    const sy = nz[first]! * bx - nx[first]! * bz;
    const sz = nx[first]! * by - ny[first]! * bx;
    let left = -1;
    let right = -1;
    let mostLeft = 1e-6;
    let mostRight = 1e-6;
    for (let at = 0; at < this.count; at++) {
      if (at === first || at === second) continue;
      const side = sx * (x[at]! - ax) + sy * (y[at]! - ay) + sz * (z[at]! - az);
      if (side > mostLeft) {
        mostLeft = side;
        left = at;
      } else if (-side > mostRight) {
        mostRight = -side;
        right = at;
      }
    }
    let kept = 2;
    if (left >= 0) chosen[kept++] = left;
    if (right >= 0) chosen[kept++] = right;
    return kept;
  }
}
