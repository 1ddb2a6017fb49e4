import { BufferGeometry, Color, Euler, Float32BufferAttribute, Matrix4, Vector3 } from 'three';
import { FleetPalette } from '../../src/models/fleet/fleet-mesh-normalisation.ts';
import { convexPolygons, middle, type Polygon } from './convex-solid.ts';

/** A marker, or a colour that shows as it is. */
export type Coat = keyof typeof FleetPalette | `#${string}`;

export type Triple = readonly [number, number, number];
export type Pair = readonly [number, number];

/** Points as numbers, or written like those of a drawing: '-1.5 0, 1.5 0, 0 2.5'. */
export type Points<Point extends Pair | Triple> = string | readonly Point[];

export function pointsOf<Point extends Pair | Triple>(points: Points<Point>): readonly Point[] {
  if (typeof points !== 'string') return points;
  return points.split(',').map((point) => point.trim().split(' ').map(Number) as unknown as Point);
}

/** The plan of one side, as [x, z], at a height, with its mirror image. */
export function storey(plan: Points<Pair>, y: number): Triple[] {
  return bothSides(pointsOf(plan).map(([x, z]): Triple => [x, y, z]));
}

/** The points and their mirror images on the tank's other side. */
export function bothSides(points: Points<Triple>): Triple[] {
  return pointsOf(points).flatMap(([x, y, z]): Triple[] => [
    [x, y, z],
    [-x, y, z],
  ]);
}

interface PartOptions {
  /** Width of the cut along every edge, in metres. */
  bevel?: number;
  at?: Triple;
  /** Radians about x, then y, then z. */
  turn?: Triple;
  /** Other coats for some faces, by their outward normal; null leaves a face out that nobody can see. */
  face?: (normal: Vector3, centre: Vector3) => Coat | null | undefined;
}

/** One repeat of an animal pattern covers this many metres of plate. */
const PATTERN_METRES = 2.3;
/** The paint shader multiplies texture coordinates by this. */
const PATTERN_REPEATS = 4;

function poseOf(at: Triple = [0, 0, 0], turn: Triple = [0, 0, 0]): Matrix4 {
  return new Matrix4().makeRotationFromEuler(new Euler(...turn)).setPosition(...at);
}

/** For parts that lie on something: leaves their lower face out. */
export const underside = (normal: Vector3): null | undefined => (normal.y < -0.9 ? null : undefined);

/** Collects convex parts, in metres, into one mesh with a colour on every face. */
export class Sculptor {
  parts = 0;
  private readonly faces: { polygon: Polygon; coat: Coat }[] = [];

  /** The smallest convex solid round some points. */
  solid(coat: Coat, points: Points<Triple>, { bevel = 0.025, at, turn, face }: PartOptions = {}): this {
    const pose = poseOf(at, turn);
    const placed = pointsOf(points).map((point) => new Vector3(...point).applyMatrix4(pose));
    this.addFaces(coat, convexPolygons(placed, bevel), face);
    return this;
  }

  block(coat: Coat, [sx, sy, sz]: Triple, at: Triple, options: PartOptions = {}): this {
    const points = [-0.5, 0.5].flatMap((x) =>
      [-0.5, 0.5].flatMap((y) => [-0.5, 0.5].map((z): Triple => [x * sx, y * sy, z * sz])),
    );
    return this.solid(coat, points, { ...options, at });
  }

  /** A plate cut from the side: an outline of [z, y] from x0 to x1. */
  profile(coat: Coat, outline: Points<Pair>, x0: number, x1: number, options: PartOptions = {}): this {
    return this.solid(
      coat,
      [x0, x1].flatMap((x) => pointsOf(outline).map(([z, y]): Triple => [x, y, z])),
      options,
    );
  }

  /** A body that rises from one plan of [x, z] to another. */
  loft(coat: Coat, low: Points<Pair>, y0: number, high: Points<Pair>, y1: number, options: PartOptions = {}): this {
    const points = [
      ...pointsOf(low).map(([x, z]): Triple => [x, y0, z]),
      ...pointsOf(high).map(([x, z]): Triple => [x, y1, z]),
    ];
    return this.solid(coat, points, options);
  }

  /** A turned part about the y axis: [radius, height] from the lower end to the upper one, a coat per ring. */
  lathe(
    coats: Coat | readonly Coat[],
    profile: Points<Pair>,
    sides: number,
    { at, turn, face }: Omit<PartOptions, 'bevel'> = {},
  ): this {
    const pose = poseOf(at, turn);
    const ring = ([radius, height]: Pair): Vector3[] =>
      Array.from({ length: sides }, (_, side) => {
        const angle = ((side + 0.5) / sides) * Math.PI * 2;
        return new Vector3(radius * Math.sin(angle), height, radius * Math.cos(angle)).applyMatrix4(pose);
      });
    const rings = pointsOf(profile);
    const loops = rings.map(ring);
    const coatOf = (index: number): Coat => (typeof coats === 'string' ? coats : (coats[index] ?? coats[0] ?? 'paint'));
    this.parts++;
    for (let level = 0; level + 1 < loops.length; level++) {
      const low = loops[level]!;
      const high = loops[level + 1]!;
      const closed = rings[level]?.[0] === 0;
      const tip = rings[level + 1]?.[0] === 0;
      for (let side = 0; side < sides; side++) {
        const next = (side + 1) % sides;
        const polygon = [low[side], low[next], high[next], high[side]] as Polygon;
        if (closed) polygon.splice(1, 1);
        else if (tip) polygon.splice(2, 1);
        this.addFace(coatOf(level), polygon, face);
      }
    }
    return this;
  }

  /** Faces that belong to no closed solid. */
  sheet(coat: Coat, corners: readonly Triple[]): this {
    this.addFace(
      coat,
      corners.map((corner) => new Vector3(...corner)),
    );
    return this;
  }

  /** `halfWidth` is where the body's sides stand: patterns run on from the roof down its sides without a break. */
  geometry(halfWidth: number): BufferGeometry {
    const index: number[] = [];
    const positions: number[] = [];
    const normals: number[] = [];
    const colours: number[] = [];
    const uvs: number[] = [];
    const colour = new Color();
    for (const { polygon, coat } of this.faces) {
      const normal = faceNormal(polygon);
      colour.set(coat in FleetPalette ? FleetPalette[coat as keyof typeof FleetPalette] : coat);
      const first = positions.length / 3;
      for (const corner of polygon) {
        positions.push(corner.x, corner.y, corner.z);
        normals.push(normal.x, normal.y, normal.z);
        colours.push(colour.r, colour.g, colour.b);
        uvs.push(...patternPlace(corner, normal, halfWidth));
      }
      for (let corner = 2; corner < polygon.length; corner++) index.push(first, first + corner - 1, first + corner);
    }
    return new BufferGeometry()
      .setIndex(index)
      .setAttribute('position', new Float32BufferAttribute(positions, 3))
      .setAttribute('normal', new Float32BufferAttribute(normals, 3))
      .setAttribute('color', new Float32BufferAttribute(colours, 3))
      .setAttribute('uv', new Float32BufferAttribute(uvs, 2));
  }

  private addFaces(coat: Coat, polygons: Polygon[], face: PartOptions['face']): void {
    this.parts++;
    for (const polygon of polygons) this.addFace(coat, polygon, face);
  }

  private addFace(coat: Coat, polygon: Polygon, face?: PartOptions['face']): void {
    const chosen = face?.(faceNormal(polygon), middle(polygon));
    if (chosen !== null) this.faces.push({ polygon, coat: chosen ?? coat });
  }
}

/** By the whole outline, so that a sliver at one corner does not decide. */
function faceNormal(polygon: Polygon): Vector3 {
  const normal = new Vector3();
  polygon.forEach((corner, index) => {
    const next = polygon[(index + 1) % polygon.length]!;
    normal.x += (corner.y - next.y) * (corner.z + next.z);
    normal.y += (corner.z - next.z) * (corner.x + next.x);
    normal.z += (corner.x - next.x) * (corner.y + next.y);
  });
  return normal.normalize();
}

/**
 * The wrapping of a pattern: along the tank, over the roof and down its sides. Plates that face the front or the rear
 * would smear that into streaks, so they get a piece of their own, laid across the tank and up their slope.
 */
function patternPlace({ x, y, z }: Vector3, normal: Vector3, halfWidth: number): Pair {
  const scale = 1 / (PATTERN_METRES * PATTERN_REPEATS);
  if (Math.abs(normal.z) < Math.max(0.4, Math.abs(normal.x))) {
    // By the way the face looks, not by the corner's side: a deck has corners on both.
    const reach = normal.x < -0.05 ? halfWidth + x : halfWidth - x;
    return [z * scale, (normal.y < -0.2 ? y - reach : y + reach) * scale];
  }
  const upSlope = (y * normal.z - z * normal.y) / (Math.sign(normal.z) * Math.hypot(normal.y, normal.z));
  return [x * scale, upSlope * scale];
}
