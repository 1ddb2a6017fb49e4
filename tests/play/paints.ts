import { Color, Matrix4, type Object3D, Triangle } from 'three';
import { visitFaces } from './painted-faces';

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
