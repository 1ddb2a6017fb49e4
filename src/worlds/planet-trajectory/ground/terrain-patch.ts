import { BufferAttribute, type BufferGeometry, Quaternion, Vector3 } from 'three';
import { attitudeOf } from '../../../math/attitude';
import type { Point3 } from '../../../math/vectors';
import { type TangentBasis, tangentBasis } from './frames';
import { squareGrid } from './square-grid';

/** Half the side of a patch and the wanted spacing of its nodes, m. */
export interface PatchSize {
  half?: number;
  step?: number;
}

/** A height for every direction from a centre. */
export interface RadialHeights {
  readonly radius: number;
  readonly center: Readonly<Point3>;
  h(direction: Readonly<Point3>): number;
}

/** A node whose last correction was smaller is settled: the next would be below a hundredth of it, m. */
const SETTLED = 1e-6;
const MOST_PASSES = 10;
/** Keeps the search sane at a cliff, where the slope between two guesses says nothing. */
const STEEPEST_FEEDBACK = 0.5;

const guessed = new Vector3();

/**
 * Where the ground meets a line along the basis' normal, x metres along `right` and y against `forward`: its height
 * over the plane that touches the base sphere. The line is not radial, so the height that it meets depends on the height
 * itself; the secant method finds it from a guess.
 */
export function nodeHeight(ground: RadialHeights, basis: TangentBasis, x: number, y: number, guess: number): number {
  const { radius } = ground;
  const { normal, right, forward } = basis;
  let height = guess;
  let heightBefore = 0;
  let answerBefore = 0;
  for (let pass = 0; pass < MOST_PASSES; pass++) {
    const out = radius + height;
    guessed.x = normal.x * out + right.x * x - forward.x * y;
    guessed.y = normal.y * out + right.y * x - forward.y * y;
    guessed.z = normal.z * out + right.z * x - forward.z * y;
    const reach = radius + ground.h(guessed);
    const answer = Math.sqrt(reach * reach - x * x - y * y) - radius;
    if (Math.abs(answer - height) < SETTLED) return answer;
    const feedback = pass === 0 ? 0 : Math.min(STEEPEST_FEEDBACK, (answer - answerBefore) / (height - heightBefore));
    heightBefore = height;
    answerBefore = answer;
    height += (answer - height) / (1 - feedback);
  }
  return height;
}

/** A square height field tangent to a sphere. Its x runs along `right`, its y against `forward`, its heights along `normal`. */
export class TerrainPatch {
  readonly normal: Vector3;
  readonly basis: TangentBasis;
  readonly half: number;
  /** The real spacing of its nodes, m. */
  readonly step: number;
  readonly segments: number;
  /** `data[i][j]` is the height at (i × step, j × step). */
  readonly data: number[][] = [];
  /** Of its first node's foot. */
  readonly position: Vector3;
  readonly quaternion: Quaternion;
  private made: BufferGeometry | undefined;

  constructor(ground: RadialHeights, direction: Readonly<Point3>, { half = 42, step = 1.5 }: PatchSize = {}) {
    this.normal = new Vector3().copy(direction).normalize();
    this.basis = tangentBasis(this.normal);
    this.half = half;
    this.segments = Math.ceil((2 * half) / step);
    this.step = (2 * half) / this.segments;
    const { normal, right, forward } = this.basis;
    this.position = new Vector3().copy(ground.center).addScaledVector(normal, ground.radius);
    this.position.addScaledVector(right, -half).addScaledVector(forward, half);
    this.quaternion = attitudeOf(forward.clone().negate(), normal, new Quaternion());
    this.solve(ground);
  }

  /** In the patch's own frame. No patch is drawn in play, so it is made on first reading. */
  get geometry(): BufferGeometry {
    this.made ??= this.makeGeometry();
    return this.made;
  }

  /** Frees the geometry, if there is one. After an edit of `data` the next reading shows the new heights. */
  dropGeometry(): void {
    this.made?.dispose();
    this.made = undefined;
  }

  private solve(ground: RadialHeights): void {
    const { data, basis, segments, step, half } = this;
    for (let i = 0; i <= segments; i++) {
      const row: number[] = [];
      const last = data[i - 1];
      for (let j = 0; j <= segments; j++) {
        // Three solved neighbours give the fourth corner of their cell to within millimetres.
        const guess = last && j > 0 ? row[j - 1]! + last[j]! - last[j - 1]! : (last?.[0] ?? row.at(-1) ?? 0);
        row.push(nodeHeight(ground, basis, i * step - half, j * step - half, guess));
      }
      data.push(row);
    }
  }

  private makeGeometry(): BufferGeometry {
    const { data, segments, step } = this;
    const positions = data.flatMap((row, i) => row.flatMap((height, j) => [i * step, j * step, height]));
    const geometry = squareGrid(segments).setAttribute('position', new BufferAttribute(new Float32Array(positions), 3));
    geometry.computeVertexNormals();
    geometry.computeBoundingSphere();
    return geometry;
  }
}
