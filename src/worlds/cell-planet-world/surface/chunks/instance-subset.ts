import { BufferGeometry, Color, InstancedBufferAttribute, type InstancedMesh, Matrix4 } from 'three';

const matrix = new Matrix4();
const colour = new Color();

/** The geometry for some of a mesh's instances. Its vertices stay shared; without data per instance, all of it does. */
export function subsetInstancedGeometry(geometry: BufferGeometry, ids: readonly number[]): BufferGeometry {
  let subset = geometry;
  for (const [name, attribute] of Object.entries(geometry.attributes)) {
    if (!(attribute instanceof InstancedBufferAttribute)) continue;
    if (subset === geometry) {
      const { groups, boundingSphere, attributes } = geometry;
      subset = Object.assign(new BufferGeometry(), { groups, boundingSphere, attributes: { ...attributes } });
      subset.setIndex(geometry.index);
    }
    const { array, itemSize, normalized } = attribute;
    const own = new InstancedBufferAttribute(array.slice(0, ids.length * itemSize), itemSize, normalized);
    for (const [place, id] of ids.entries()) own.copyAt(place, attribute, id);
    subset.setAttribute(name, own);
  }
  return subset;
}

/** Instance k of the proxy becomes instance `ids[k]` of the source. */
export function copyInstances(source: InstancedMesh, proxy: InstancedMesh, ids: readonly number[]): void {
  for (let place = 0; place < ids.length; place++) {
    source.getMatrixAt(ids[place]!, matrix);
    proxy.setMatrixAt(place, matrix);
    if (!source.instanceColor) continue;
    source.getColorAt(ids[place]!, colour);
    proxy.setColorAt(place, colour);
  }
  proxy.instanceMatrix.needsUpdate = true;
  if (proxy.instanceColor) proxy.instanceColor.needsUpdate = true;
  proxy.computeBoundingSphere();
}
