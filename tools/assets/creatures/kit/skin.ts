import { BufferAttribute, BufferGeometry, Float32BufferAttribute, Vector3 } from 'three';
import { clamp } from '../../../../src/math/scalars.ts';
import type { Armature } from './armature.ts';
import type { Flesh, Weights } from './flesh.ts';
import { type Relief, surfaceOf } from './marching-cubes.ts';
import type { Paint } from './paint.ts';

interface Vertex {
  place: Vector3;
  paint: Paint;
  weights: Weights;
}

interface Meshing {
  /** Edge of the sampling grid. */
  cell: number;
  triangles: number;
  /** Over this distance from a lump its bone's pull falls to a third. */
  softness: number;
  relief?: Relief;
  /** Marks and patterns over the lumps' own paint. */
  pattern?(paint: Paint, place: Vector3): Paint;
}

/** The last coat; `openness` is 0 deep in a crease and 1 in the open. */
export type Finish = (paint: Paint, openness: number, place: Vector3, normal: Vector3) => Paint;

/** Weaker pulls, as a share of the strongest, are dropped: they cost time and move nothing. */
const FAINTEST_PULL = 0.04;
const FULL_CHANNEL = 65535;

/** Collects a creature's one mesh. */
export class Skin {
  private readonly vertices: Vertex[] = [];
  private readonly corners: number[] = [];
  private readonly occluders: Flesh[] = [];
  private lastFlesh = { from: 0, to: 0 };

  constructor(readonly armature: Armature) {}

  vertex(place: Vector3, paint: Paint, weights: Weights): number {
    return this.vertices.push({ place, paint, weights }) - 1;
  }

  triangle(a: number, b: number, c: number): void {
    this.corners.push(a, b, c);
  }

  flesh(flesh: Flesh, { cell, triangles, softness, relief, pattern }: Meshing): void {
    const { positions, corners } = surfaceOf(flesh, cell, triangles, relief);
    const from = this.vertices.length;
    const numbers = new Map<number, number>();
    for (const corner of corners) {
      if (!numbers.has(corner)) {
        const place = new Vector3().fromArray(positions, 3 * corner);
        const paint = flesh.paintAt(place, cell / 2);
        numbers.set(corner, this.vertex(place, pattern?.(paint, place) ?? paint, flesh.weightsAt(place, softness)));
      }
      this.corners.push(numbers.get(corner)!);
    }
    this.lastFlesh = { from, to: this.vertices.length };
    this.occluders.push(flesh);
  }

  /** The nearest vertex of the flesh added last. What shares it stays with that flesh when the model breaks up. */
  rootNear(place: Vector3): number {
    const away = (index: number): number => this.vertices[index]!.place.distanceToSquared(place);
    let nearest = this.lastFlesh.from;
    for (let index = nearest; index < this.lastFlesh.to; index++) if (away(index) < away(nearest)) nearest = index;
    return nearest;
  }

  /** `reach` is how far from a vertex other flesh still shades it. */
  geometry(reach: number, finish: Finish): BufferGeometry {
    const { vertices } = this;
    const geometry = new BufferGeometry().setIndex(this.corners);
    const places = vertices.flatMap(({ place }) => place.toArray());
    geometry.setAttribute('position', new Float32BufferAttribute(places, 3)).computeVertexNormals();
    const colours = new Uint16Array(4 * vertices.length);
    const joints = new Uint8Array(4 * vertices.length);
    const pulls = new Float32Array(4 * vertices.length);
    vertices.forEach(({ place, paint, weights }, index) => {
      const normal = new Vector3().fromBufferAttribute(geometry.getAttribute('normal'), index);
      const coat = finish(paint, this.openness(place, normal, reach), place, normal);
      for (let part = 0; part < 4; part++) colours[4 * index + part] = FULL_CHANNEL * clamp(coat[part]!, 0, 1);
      strongest(weights).forEach(([bone, pull], slot) => {
        joints[4 * index + slot] = this.armature.indexOf(bone);
        pulls[4 * index + slot] = pull;
      });
    });
    return geometry
      .setAttribute('color', new BufferAttribute(colours, 4, true))
      .setAttribute('skinIndex', new BufferAttribute(joints, 4))
      .setAttribute('skinWeight', new BufferAttribute(pulls, 4));
  }

  private openness(place: Vector3, normal: Vector3, reach: number): number {
    const steps = [0.2, 0.5, 1];
    let sum = 0;
    for (const step of steps) {
      const probe = place.clone().addScaledVector(normal, step * reach);
      const room = Math.min(...this.occluders.map((flesh) => flesh.distance(probe)));
      sum += clamp(room / (step * reach), 0, 1);
    }
    return sum / steps.length;
  }
}

/** Summed by bone, the largest four, normalised. */
function strongest(weights: Weights): Weights {
  const byBone = new Map<string, number>();
  for (const [bone, pull] of weights) byBone.set(bone, (byBone.get(bone) ?? 0) + pull);
  const sorted = [...byBone].sort((a, b) => b[1] - a[1]).slice(0, 4);
  const kept = sorted.filter(([, pull]) => pull > FAINTEST_PULL * sorted[0]![1]);
  const total = kept.reduce((sum, [, pull]) => sum + pull, 0);
  return kept.map(([bone, pull]) => [bone, pull / total]);
}
