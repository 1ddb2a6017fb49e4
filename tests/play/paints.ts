import { Color, Matrix4, type Object3D, Triangle, Vector3 } from 'three';
import { getOrMake } from '../../src/math/maps';
import { visitFaces } from './painted-faces';
import { expectKnown } from './picture';
import { looksOf, TENTHS } from './scene-paints';
import { readTable, writeTable } from './tables';

/** Waves through space, rad/m: whatever has moved or turned lies at another height of them. */
const WAVES = [new Vector3(0.9, 0.25, -0.4), new Vector3(-0.35, 1.1, 0.3), new Vector3(0.5, -0.6, 1.2)];
/** After the colours, which each paint has for a name. */
const COLUMNS = ['x', 'y', 'z', 'wave 1', 'wave 2', 'wave 3', ...TENTHS.slice(3)];
/** m, and shares of a wave's height. */
const ROUNDING = 0.011;

/**
 * How many square metres of each colour a model wears, inside and out, and how many of them throw a shadow: what a picture
 * in greys is too coarse to tell.
 */
export function paintsOf(model: Object3D): string {
  model.updateWorldMatrix(true, true);
  const areas = new Map<string, number>();
  const face = new Triangle();
  visitFaces(model, new Matrix4(), ({ mesh, corners, colour }) => {
    const area = face.set(...corners).getArea();
    for (const name of [colour.getHexString(), ...(mesh.castShadow ? ['shadow'] : [])]) {
      areas.set(name, (areas.get(name) ?? 0) + area);
    }
  });
  return [...areas]
    .filter(([, area]) => area > 0.05)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, area]) => `${name} ${Number(area.toPrecision(3))}`)
    .join(', ');
}

/** Of each paint of each model its middle in the model's own axes, m, its mean height on three waves, and how it looks. */
function placesOfPaints(models: Iterable<readonly [name: string, model: Object3D]>): string {
  const rows: [string, number[]][] = [];
  const [face, middle, normal] = [new Triangle(), new Vector3(), new Vector3()];
  for (const [name, model] of models) {
    model.updateWorldMatrix(true, true);
    const paints = new Map<string, { area: number; sums: number[] }>();
    visitFaces(model, model.matrixWorld.clone().invert(), ({ mesh, corners, colour }) => {
      const paint = getOrMake(paints, colour.getHexString(), () => ({
        area: 0,
        sums: COLUMNS.map(() => 0),
      }));
      const area = face.set(...corners).getArea();
      face.getMidpoint(middle);
      paint.area += area;
      const waves = WAVES.map((wave) => Math.sin(1 + wave.dot(middle)));
      const places = [...middle.toArray(), ...waves, ...looksOf(mesh, colour, face.getNormal(normal)).slice(3)];
      for (const [at, place] of places.entries()) paint.sums[at]! += area * place;
    });
    for (const [colour, { area, sums }] of paints) {
      if (area > 0.05) rows.push([`${name} ${colour}`, sums.map((sum) => Number((sum / area).toFixed(2)) || 0)]);
    }
  }
  return writeTable(COLUMNS, rows);
}

function areSamePlaces(one: string, other: string): boolean {
  const [places, others] = [readTable(one), readTable(other)];
  const isThere = ([paint, numbers]: [string, number[]]): boolean =>
    numbers.every((number, at) => Math.abs(number - (others.get(paint)?.[at] ?? Number.NaN)) < ROUNDING);
  return places.size === others.size && [...places].every(isThere);
}

/** The mean of all colours that a model wears, by their area. */
export function meanPaint(model: Object3D): Color {
  model.updateWorldMatrix(true, true);
  const mean = new Color(0);
  const shown = new Color();
  const face = new Triangle();
  let size = 0;
  visitFaces(model, new Matrix4(), ({ corners, colour }) => {
    const area = face.set(...corners).getArea();
    mean.add(shown.copy(colour).convertLinearToSRGB().multiplyScalar(area));
    size += area;
  });
  return mean.multiplyScalar(1 / size);
}

/**
 * Compares where each paint of each model lies with where it always has. A picture is too coarse for a window on the wrong
 * wall.
 */
export async function expectPlaces(
  name: string,
  models: Iterable<readonly [name: string, model: Object3D]>,
): Promise<void> {
  const now = placesOfPaints(models);
  await expectKnown(name, now, (known) => areSamePlaces(now, known));
}
