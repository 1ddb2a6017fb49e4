import {
  type BufferGeometry,
  type Camera,
  Color,
  type InstancedMesh,
  type Intersection,
  type Material,
  type Mesh,
  type MeshBasicMaterial,
  type Object3D,
  Raycaster,
  Vector2,
  type Vector3,
} from 'three';

/** One place of a picture, and what a player sees there. */
export interface Glance {
  /** The camera. */
  readonly from: Vector3;
  /** As far as it was looked for. */
  readonly to: Vector3;
  /** m; as far as `to` where nothing solid is seen. */
  readonly distance: number;
  readonly thing?: Mesh;
  /** Its own colour there, before any light falls on it. */
  readonly paint: Color;
  /** How far a see-through card lies that is drawn here, m. */
  readonly cards: readonly number[];
}

const GRID = { columns: 9, rows: 6 };

/** Glances at an even grid of places of a frame, seen from its `render`. Things for which `skips` answers true are air. */
export function glances(scene: Object3D, camera: Camera, reach: number, skips: (thing: Mesh) => boolean): Glance[] {
  const solids: Mesh[] = [];
  const cards: Mesh[] = [];
  const gather = (node: Object3D): void => {
    if (!node.visible) return;
    const thing = node as InstancedMesh;
    if (thing.isMesh && skips(thing)) return;
    for (const child of node.children) gather(child);
    if (!thing.isMesh || thing.layers.mask !== 1) return;
    if (thing.isInstancedMesh) thing.computeBoundingSphere();
    const { transparent, alphaTest } = [thing.material].flat()[0] as Material;
    if (alphaTest > 0) cards.push(thing);
    else if (!transparent) solids.push(thing);
  };
  gather(scene);
  const ray = new Raycaster();
  return Array.from({ length: GRID.columns * GRID.rows }, (_, place) => {
    const column = (2 * (place % GRID.columns) + 1) / GRID.columns - 1;
    const row = (2 * Math.floor(place / GRID.columns) + 1) / GRID.rows - 1;
    ray.setFromCamera(new Vector2(column, row), camera);
    ray.far = reach;
    const [nearest] = ray.intersectObjects(solids, false);
    const from = ray.ray.origin.clone();
    return {
      from,
      to: ray.ray.at(reach, from.clone()),
      distance: nearest?.distance ?? reach,
      thing: nearest?.object as Mesh | undefined,
      paint: paintAt(nearest),
      cards: ray.intersectObjects(cards, false).map(({ distance }) => distance),
    };
  });
}

function paintAt(hit: Intersection | undefined): Color {
  const { geometry, material } = (hit?.object ?? {}) as Partial<Mesh<BufferGeometry, MeshBasicMaterial>>;
  const paint = new Color().copy([material ?? []].flat()[0]?.color ?? new Color());
  const colours = geometry?.getAttribute('color');
  return colours && hit?.face ? paint.multiply(new Color().fromBufferAttribute(colours, hit.face.a)) : paint;
}
