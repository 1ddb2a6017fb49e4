import type { BufferGeometry, Color, Matrix4, Vector3, WebGLProgramParametersWithUniforms } from 'three';

/** What a world adds to the plants' shader. Its vertex code may read `foot`, and change `dye` and `transformed`. */
export interface PlantFinish {
  /** Tells the compiled programs apart. */
  readonly key: string;
  patch(shader: WebGLProgramParametersWithUniforms): void;
}

/** All plants of one form, which are drawn in one call. */
export interface Bed {
  readonly name: string;
  /** Made by a `PlantForm`. */
  readonly form: BufferGeometry;
  /** The same in fewer triangles, for plants that aren't looked at closely. */
  readonly farForm?: BufferGeometry;
  /** So many are drawn at most. */
  readonly capacity: number;
  /** Share of the flora's reach in which it is seen. */
  readonly reach: number;
  /** How far the wind moves what is 1 high in the form. */
  readonly sway: number;
  /** From the middle quality level on. */
  readonly castsShadow?: boolean;
  readonly finish?: PlantFinish;
}

/** Takes a copy of the pose, which is the world's, and of the colour. */
export type Plant = (bed: number, pose: Matrix4, colour: Color) => void;

/** What grows in a world, and how its ground is divided into numbered plots. */
export interface Flora {
  readonly beds: readonly Bed[];
  /** How far it is seen, by quality level; m. With 0 it is left out. */
  readonly reach: readonly [number, number, number];
  /** `away` is how far the plot's nearest plant may be from the place, m. */
  visitPlots(place: Vector3, within: number, visit: (plot: number, away: number) => void): void;
  /** The same plants every time, as long as the ground is the same. */
  sow(plot: number, plant: Plant): void;
}
