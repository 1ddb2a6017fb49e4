import { Matrix4, type Object3D, Triangle } from 'three';
import { visitFaces } from './painted-faces';

/**
 * How many square metres of each colour a model wears, inside and out, and how many of them throw a shadow: what a picture
 * in greys is too coarse to tell. Of a whole world only the colours count that cover some metres.
 */
export function paintsOf(model: Object3D, isCoarse = false): string {
  model.updateWorldMatrix(true, true);
  const areas = new Map<string, number>();
  const face = new Triangle();
  visitFaces(model, new Matrix4(), ({ mesh, corners, colour }) => {
    const area = face.set(...corners).getArea();
    const paint = colour.getHexString();
    for (const name of [isCoarse ? paint.replace(/(.)./g, '$1') : paint, ...(mesh.castShadow ? ['shadow'] : [])]) {
      areas.set(name, (areas.get(name) ?? 0) + area);
    }
  });
  return [...areas]
    .filter(([, area]) => area > (isCoarse ? 5 : 0.05))
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, area]) => `${name} ${Number(area.toPrecision(isCoarse ? 2 : 3))}`)
    .join(', ');
}
