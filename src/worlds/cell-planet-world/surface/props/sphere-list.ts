import type { Point3 } from '../../../../math/vectors';

/** Things with their bounding spheres, packed: a search through 600 takes about a microsecond, and moving one is free. */
export class SphereList<Thing> {
  readonly things: Thing[] = [];
  /** x, y, z and radius of each. */
  private spheres = new Float64Array(4 * 1024);

  /** Returns its slot. */
  add(thing: Thing): number {
    if (4 * this.things.length === this.spheres.length) {
      const grown = new Float64Array(2 * this.spheres.length);
      grown.set(this.spheres);
      this.spheres = grown;
    }
    return this.things.push(thing) - 1;
  }

  place(slot: number, { x, y, z }: Readonly<Point3>, radius: number): void {
    const { spheres } = this;
    spheres[4 * slot] = x;
    spheres[4 * slot + 1] = y;
    spheres[4 * slot + 2] = z;
    spheres[4 * slot + 3] = radius;
  }

  /** Adds to `out`, in the order of the slots, all that `accepts` takes of those within `pad` of the segment a–b. */
  collect(a: Readonly<Point3>, b: Readonly<Point3>, pad: number, accepts: (thing: Thing) => boolean, out: Thing[]) {
    const { spheres, things } = this;
    const { x: ax, y: ay, z: az } = a;
    const dx = b.x - ax;
    const dy = b.y - ay;
    const dz = b.z - az;
    const perLength = 1 / (dx * dx + dy * dy + dz * dz || 1);
    for (let slot = 0, at = 0; slot < things.length; slot++, at += 4) {
      const x = spheres[at]! - ax;
      const y = spheres[at + 1]! - ay;
      const z = spheres[at + 2]! - az;
      const reach = spheres[at + 3]! + pad;
      const along = (x * dx + y * dy + z * dz) * perLength;
      const share = Math.min(Math.max(along, 0), 1);
      const offX = x - share * dx;
      const offY = y - share * dy;
      const offZ = z - share * dz;
      if (offX * offX + offY * offY + offZ * offZ < reach * reach && accepts(things[slot]!)) out.push(things[slot]!);
    }
    return out;
  }
}
