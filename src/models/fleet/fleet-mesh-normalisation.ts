import { BufferAttribute, type BufferGeometry, Color, Matrix4, type Mesh, Vector3 } from 'three';

/** The colours that mark painted regions in the tank models, and what they do to a vertex. */
export const FleetPalette = {
  paint: '#637153',
  shade: '#485540',
  accent: '#b9b999',
  trim: '#262f2c',
} as const;

const markers = [
  { colour: new Color(FleetPalette.paint), mask: [1, 0, 0], tone: 1 },
  { colour: new Color(FleetPalette.shade), mask: [1, 0, 0], tone: 0.7 },
  { colour: new Color(FleetPalette.accent), mask: [0, 1, 0], tone: 1 },
  { colour: new Color(FleetPalette.trim), mask: [0, 0, 1], tone: 1 },
] as const;

/** Summed over the channels; a vertex further away keeps its own colour. */
const MARKER_MATCH = 0.002;
/** m; what is flat gets this as its size. */
const THINNEST = 0.0001;

const size = new Vector3();
const centre = new Vector3();

/**
 * Gives the mesh a geometry of its own of 1 × 1 × 1 round the origin, and its size in metres as its scale, as the
 * whole game builds its meshes; a rotation is baked in.
 */
export function normalizeFleetMesh(mesh: Mesh): void {
  const geometry = mesh.geometry
    .clone()
    .applyMatrix4(new Matrix4().compose(new Vector3(), mesh.quaternion, mesh.scale));
  geometry.computeBoundingBox();
  geometry.boundingBox?.getCenter(centre);
  geometry.boundingBox?.getSize(size);
  size.max(new Vector3().setScalar(THINNEST));
  geometry.translate(-centre.x, -centre.y, -centre.z).scale(1 / size.x, 1 / size.y, 1 / size.z);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  mesh.geometry = geometry;
  mesh.position.add(centre);
  mesh.quaternion.identity();
  mesh.scale.copy(size);
}

/** Tells the paint shader which vertices take paint, accent or trim. */
export function addPaintMasks(geometry: BufferGeometry): void {
  const { count } = geometry.getAttribute('position');
  const masks = new Float32Array(count * 3);
  const tones = new Float32Array(count).fill(1);
  const colours = geometry.getAttribute('color');
  if (colours) {
    for (let vertex = 0; vertex < count; vertex++) {
      const marker = markerOf(colours.getX(vertex), colours.getY(vertex), colours.getZ(vertex));
      if (!marker) continue;
      masks.set(marker.mask, vertex * 3);
      tones[vertex] = marker.tone;
    }
  } else {
    geometry.setAttribute('color', new BufferAttribute(new Float32Array(count * 3).fill(1), 3));
  }
  const places = geometry.getAttribute('uv');
  const uv = places ? new Float32Array(count * 2) : topDown(geometry);
  for (let vertex = 0; places && vertex < count; vertex++) {
    uv[vertex * 2] = 4 * places.getX(vertex);
    uv[vertex * 2 + 1] = 4 * places.getY(vertex);
  }
  geometry.setAttribute('fleetMask', new BufferAttribute(masks, 3));
  geometry.setAttribute('fleetTone', new BufferAttribute(tones, 1));
  geometry.setAttribute('fleetUV', new BufferAttribute(uv, 2));
}

function markerOf(red: number, green: number, blue: number): (typeof markers)[number] | undefined {
  for (const marker of markers) {
    const { r, g, b } = marker.colour;
    if (Math.abs(r - red) + Math.abs(g - green) + Math.abs(b - blue) < MARKER_MATCH) return marker;
  }
  return undefined;
}

/** Forms from the library carry no texture coordinates of their own when they need none. */
export function addTopDownPlaces(geometry: BufferGeometry): void {
  if (!geometry.hasAttribute('uv')) geometry.setAttribute('uv', new BufferAttribute(topDown(geometry), 2));
}

function topDown(geometry: BufferGeometry): Float32Array {
  const positions = geometry.getAttribute('position') as BufferAttribute;
  const places = new Float32Array(positions.count * 2);
  for (let vertex = 0; vertex < positions.count; vertex++) {
    places[vertex * 2] = positions.getX(vertex) + 0.5;
    places[vertex * 2 + 1] = positions.getZ(vertex) + 0.5;
  }
  return places;
}
