import { BufferGeometry, Float32BufferAttribute, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import { GOLDEN_ANGLE } from '../../../math/golden-spiral';
import { lcgRandom, type RandomStream } from '../../../math/random-streams';
import { NATURE_GEOMETRIES } from './nature-geometries';

/** A little larger than the plain form, which a falling tree draws inside it. */
const CORE = 1.02;

/**
 * A crown's plain form with leaves on it. The core comes first, and any number of the leaves after it cover the core
 * evenly: a quality level draws as many as it can afford.
 */
export interface LeafyForm {
  readonly geometry: BufferGeometry;
  readonly coreVertices: number;
  readonly leafVertices: number;
}

class LeafyBuilder {
  private readonly positions: number[] = [];
  private readonly normals: number[] = [];
  /** Where the leaf grows (x, y, z), and a random number of its own; −1 for the core. */
  private readonly stalks: number[] = [];
  private readonly tones: number[] = [];
  private readonly coreVertices: number;

  constructor(plain: BufferGeometry, outward: (point: Vector3) => Vector3) {
    const corners = (plain.index ? plain.toNonIndexed() : plain).getAttribute('position');
    for (let index = 0; index < corners.count; index++) {
      const point = new Vector3().fromBufferAttribute(corners, index).multiplyScalar(CORE);
      this.vertex(point, outward(point), point, -1, 0.78);
    }
    this.coreVertices = corners.count;
  }

  /** A kite from its stalk to its tip, darker where it grows. */
  leaf(stalk: Vector3, way: Vector3, side: Vector3, normal: Vector3, random: RandomStream): void {
    const own = random();
    const tone = 0.95 + 0.4 * random();
    const middle = stalk.clone().addScaledVector(way, 0.55);
    const tip = stalk.clone().add(way);
    for (const edge of [middle.clone().add(side), middle.clone().sub(side)]) {
      this.vertex(stalk, normal, stalk, own, 0.78 * tone);
      this.vertex(edge, normal, stalk, own, tone);
      this.vertex(tip, normal, stalk, own, 1.2 * tone);
    }
  }

  finish(): LeafyForm {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', new Float32BufferAttribute(this.positions, 3));
    geometry.setAttribute('normal', new Float32BufferAttribute(this.normals, 3));
    geometry.setAttribute('leafStalk', new Float32BufferAttribute(this.stalks, 4));
    geometry.setAttribute('leafTone', new Float32BufferAttribute(this.tones, 1));
    return { geometry, coreVertices: this.coreVertices, leafVertices: 6 };
  }

  private vertex(point: Vector3, normal: Vector3, stalk: Vector3, own: number, tone: number): void {
    this.positions.push(...point);
    this.normals.push(...normal);
    this.stalks.push(...stalk, own);
    this.tones.push(tone);
  }
}

/** The n-th of a row of numbers in 0..1 whose every beginning is spread evenly, and out of step with the golden angle. */
const evenly = (n: number): number => (0.5 + n * Math.SQRT2) % 1;

const anyWay = (random: RandomStream): Vector3 => new Vector3(random() - 0.5, random() - 0.5, random() - 0.5);

export function leafyCrown(leaves: number): LeafyForm {
  const random = lcgRandom(5);
  const form = new LeafyBuilder(NATURE_GEOMETRIES.crown, (point) => point.clone().normalize());
  for (let leaf = 0; leaf < leaves; leaf++) {
    const outward = new Vector3().setFromSphericalCoords(1, Math.acos(2 * evenly(leaf) - 1), leaf * GOLDEN_ANGLE);
    const hanging = anyWay(random).addScaledVector(UP, -0.3).projectOnPlane(outward).normalize();
    const way = hanging.addScaledVector(outward, 0.25 + 0.55 * random()).setLength(0.15 + 0.06 * random());
    const side = way.clone().cross(anyWay(random).add(outward)).setLength(0.058);
    const normal = anyWay(random).multiplyScalar(0.7).add(outward).normalize();
    form.leaf(outward.multiplyScalar(0.42 + 0.04 * random()), way, side, normal, random);
  }
  return form.finish();
}

/** Boughs that hang over each other like shingles. */
export function leafyCone(boughs: number): LeafyForm {
  const random = lcgRandom(9);
  const form = new LeafyBuilder(NATURE_GEOMETRIES.cone, ({ x, y, z }) =>
    new Vector3(x, y > 0 ? 1 : 0.1, z).normalize(),
  );
  for (let bough = 0; bough < boughs; bough++) {
    const down = 0.86 * evenly(bough) ** 0.62;
    const outward = new Vector3().setFromCylindricalCoords(1, bough * GOLDEN_ANGLE, 0);
    const stalk = outward.clone().multiplyScalar(0.48 * down);
    stalk.y = 0.5 - down;
    const length = (0.17 + 0.1 * down) * (0.8 + 0.4 * random());
    const way = anyWay(random).multiplyScalar(0.3).addScaledVector(outward, 0.78).sub(UP).setLength(length);
    const side = outward.clone().cross(UP).addScaledVector(anyWay(random), 0.5);
    const normal = anyWay(random).multiplyScalar(0.5).add(outward).addScaledVector(UP, 0.7).normalize();
    form.leaf(stalk, way, side.setLength(0.026 + 0.034 * down), normal, random);
  }
  return form.finish();
}

/** A palm's leaf as a feather: leaflets on both sides of a narrow blade, just over the plain form and its shadow. */
export function leafyFrond(leaflets: number): LeafyForm {
  const random = lcgRandom(17);
  const form = new LeafyBuilder(NATURE_GEOMETRIES.frond.clone().scale(0.3, 1, 1).translate(0, 0.02, 0), () =>
    UP.clone(),
  );
  for (let leaflet = 0; leaflet < leaflets; leaflet++) {
    const along = 0.9 * evenly(leaflet >> 1) - 0.42;
    const hand = leaflet % 2 === 0 ? 1 : -1;
    const slope = along < 0 ? 0.3 : -1;
    const stalk = new Vector3(0, 0.175 + slope * along, along);
    const reach = (0.4 - 0.5 * Math.abs(along)) * (0.75 + 0.35 * random());
    const way = new Vector3(hand * reach, 0.09 * slope - 0.12 * reach * random(), 0.09);
    const normal = anyWay(random)
      .multiplyScalar(0.5)
      .add(new Vector3(0.3 * hand, 1, -0.4 * slope))
      .normalize();
    form.leaf(stalk, way, new Vector3(0, slope, 1).setLength(0.016), normal, random);
  }
  return form.finish();
}

/** A clipped hedge: short leaves lie close on every side of a box. */
export function leafyHedge(leaves: number): LeafyForm {
  const random = lcgRandom(13);
  const form = new LeafyBuilder(NATURE_GEOMETRIES.box, (point) => point.clone().normalize());
  for (let leaf = 0; leaf < leaves; leaf++) {
    const stalk = new Vector3().setFromSphericalCoords(1, Math.acos(2 * evenly(leaf) - 1), leaf * GOLDEN_ANGLE);
    stalk.multiplyScalar(0.5 / Math.max(Math.abs(stalk.x), Math.abs(stalk.y), Math.abs(stalk.z)));
    // Only the axis of the face that it grows on is left.
    const outward = stalk.clone().multiplyScalar(2.001).roundToZero().normalize();
    const along = anyWay(random).projectOnPlane(outward).normalize();
    const way = along.addScaledVector(outward, 0.25 + 0.3 * random()).setLength(0.2 + 0.08 * random());
    const side = way.clone().cross(anyWay(random).multiplyScalar(0.5).add(outward)).setLength(0.075);
    const normal = anyWay(random).multiplyScalar(0.7).add(outward).add(stalk).normalize();
    form.leaf(stalk, way, side, normal, random);
  }
  return form.finish();
}
