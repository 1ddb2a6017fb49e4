import {
  type BufferAttribute,
  type BufferGeometry,
  type Camera,
  FrontSide,
  Frustum,
  type InstancedBufferGeometry,
  InstancedMesh,
  type Material,
  Matrix4,
  Mesh,
  NoBlending,
  type Object3D,
  Raycaster,
  type Sphere,
  type TypedArray,
  Vector3,
} from 'three';
import type { FixedCamera } from '../../src/engine/contracts/worlds/further-world';
import type { WholeGame } from './games/whole-game';

/** Something that a round can hit. */
export interface SolidThing {
  readonly kind: string;
  readonly name?: string;
  readonly alive: boolean;
  /** Its middle, and how far it reaches from there, m. */
  readonly pos: Vector3;
  readonly radius: number;
}

/** It grows for the eye alone, in thousands, and would stand for whatever is missing beside it. */
const GREENERY = new Set(['undergrowth', 'meadow', 'landscape-microdetails']);
const view = new Frustum();
const toView = new Matrix4();
/** Far things are looked at in every twelfth frame only. */
const FRAMES = 13;
/** So many of a shape's triangles are looked at. */
const FACES = 200;

interface DrawnCopy {
  readonly mesh: Mesh;
  readonly matrix: Matrix4;
  readonly sphere: Sphere;
}

const sent = new WeakMap<BufferAttribute, { version: number; readonly numbers: TypedArray }>();

/** What the graphics card has of an attribute. Whatever has changed since without being sent again is not seen. */
export function numbersOnCard(attribute: BufferAttribute): TypedArray {
  const { array, version, updateRanges } = attribute;
  const known = sent.get(attribute);
  if (known?.version === version) return known.numbers;
  const numbers = known?.numbers ?? array.slice();
  const ranges = updateRanges.length > 0 ? updateRanges : [{ start: 0, count: array.length }];
  for (const { start, count } of ranges) numbers.set(array.subarray(start, start + count), start);
  sent.set(attribute, { version, numbers });
  return numbers;
}

/** All meshes that a frame draws, and each copy of a batch, seen from its `render`. */
function drawnCopies(scene: Object3D): DrawnCopy[] {
  const copies: DrawnCopy[] = [];
  const add = (mesh: Mesh, matrix: Matrix4): void => {
    copies.push({ mesh, matrix, sphere: mesh.geometry.boundingSphere!.clone().applyMatrix4(matrix) });
  };
  scene.traverseVisible((node) => {
    const { geometry, layers, name, parent } = node as Mesh;
    if (GREENERY.has(name) || GREENERY.has(parent?.name ?? '')) return;
    if (!(node as Mesh).isMesh || layers.mask !== 1 || geometry.drawRange.count === 0) return;
    if (!geometry.boundingSphere) geometry.computeBoundingSphere();
    node.updateWorldMatrix(true, false);
    const batch = node as InstancedMesh;
    if (!batch.isInstancedMesh) add(batch, node.matrixWorld);
    else {
      const places = numbersOnCard(batch.instanceMatrix);
      for (let index = 0; index < batch.count; index++) {
        add(batch, new Matrix4().fromArray(places, 16 * index).premultiply(node.matrixWorld));
      }
    }
  });
  return copies;
}

export const drawnSpheres = (scene: Object3D): Sphere[] => drawnCopies(scene).map(({ sphere }) => sphere);

/** How many things lie exactly in their own likeness: a batch draws them, and they draw themselves as well. */
export function countDrawnTwice(scene: Object3D): number {
  const copies = drawnCopies(scene);
  const places = copies.map(
    ({ mesh, matrix }) => `${mesh.geometry.id} ${matrix.elements.map((value) => value.toFixed(3))}`,
  );
  return copies.length - new Set(places).size;
}

/** Where smoke, fire and dust hang in the air: each puff is a square of its cloud's mesh. */
export function puffsIn(scene: Object3D): Vector3[] {
  const puffs: Vector3[] = [];
  scene.traverseVisible((node) => {
    const { attributes, instanceCount } = ((node as Mesh).geometry ?? {}) as Partial<InstancedBufferGeometry>;
    const places = attributes?.ball ?? attributes?.spot;
    if (!places) return;
    for (let puff = 0; puff < instanceCount!; puff++) puffs.push(new Vector3().fromBufferAttribute(places, puff));
  });
  return puffs;
}

/** The feet of all bushes, ferns and reeds that grow there: each kind is drawn in one go. */
export function plantsIn(undergrowth: Object3D): Vector3[] {
  const feet: Vector3[] = [];
  const matrix = new Matrix4();
  undergrowth.traverseVisible((bed) => {
    if (!(bed instanceof InstancedMesh)) return;
    for (let plant = 0; plant < bed.count; plant++) {
      bed.getMatrixAt(plant, matrix);
      feet.push(new Vector3().setFromMatrixPosition(matrix));
    }
  });
  return feet;
}

/** The names of shapes whose light falls on their inner side, or that stand nowhere. */
export function findUnlit(scene: Object3D): string[] {
  const unlit = new Set<string>();
  const known = new Set<BufferGeometry>();
  const [a, b, c, face, normal] = Array.from({ length: 5 }, () => new Vector3());
  scene.traverse((node) => {
    if (!(node instanceof Mesh)) return;
    const name = node.name || node.parent?.name || node.type;
    if (node.matrixWorld.elements.some(Number.isNaN)) unlit.add(name);
    const { geometry } = node as Mesh;
    const [material] = [node.material].flat() as Material[];
    const { position: places, normal: normals } = geometry.attributes;
    if (known.has(geometry) || !normals || !('emissive' in material!) || material.side !== FrontSide) return;
    known.add(geometry);
    const corners = geometry.index?.count ?? places!.count;
    const stride = 3 * Math.ceil(corners / 3 / FACES);
    let dark = 0;
    for (let first = 0; first < corners; first += stride) {
      const [i, j, k] = [0, 1, 2].map((corner) => geometry.index?.getX(first + corner) ?? first + corner);
      a!.fromBufferAttribute(places!, i!);
      face!.subVectors(b!.fromBufferAttribute(places!, j!), a!).cross(c!.fromBufferAttribute(places!, k!).sub(a!));
      normal!
        .fromBufferAttribute(normals, i!)
        .add(b!.fromBufferAttribute(normals, j!))
        .add(c!.fromBufferAttribute(normals, k!));
      if (!(normal!.dot(face!) >= 0)) dark++;
    }
    if (dark > (0.2 * corners) / stride) unlit.add(name);
  });
  return [...unlit];
}

/** Sheets below an eye that show themselves to the ground alone, like a pool whose corners run the wrong way round. */
export function findFaceDown(scene: Object3D, eye: Vector3, isSphere: boolean): string[] {
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
  const [middle, up, face] = [new Vector3(), new Vector3(0, 1, 0), new Vector3()];
  const altitude = (place: Vector3): number => (isSphere ? place.length() : place.y);
  const found = new Set<string>();
  scene.traverse((node) => {
    if (!(node instanceof Mesh) || [node.material].flat()[0]?.side !== FrontSide) return;
    const { index, attributes } = node.geometry as BufferGeometry;
    const corners = index?.count ?? attributes.position?.count ?? 0;
    let [level, area] = [0, 0];
    for (let first = 0; first + 2 < corners; first += 3 * Math.ceil(corners / 3 / FACES)) {
      for (const [corner, place] of [a, b, c].entries()) {
        node.getVertexPosition(index?.getX(first + corner) ?? first + corner, place).applyMatrix4(node.matrixWorld);
      }
      middle.copy(a).add(b).add(c).divideScalar(3);
      if (altitude(middle) > altitude(eye)) return;
      if (isSphere) up.copy(middle).normalize();
      face.subVectors(b, a).cross(c.sub(a));
      level += face.dot(up);
      area += face.length();
    }
    if (level < -0.8 * area) found.add(node.name || `${node.parent?.name} ${node.geometry.type}`);
  });
  return [...found];
}

interface DrawnSurface {
  /** m from the point that was asked for. */
  readonly away: number;
  readonly castsShadow: boolean;
}

/** What a frame draws round a place: the surfaces on a line, that nearest to a point of it first. */
export function surfacesRound(scene: Object3D, place: Vector3, reach: number) {
  const meshes = drawnCopies(scene)
    .filter(({ sphere }) => sphere.distanceToPoint(place) < reach)
    .map(({ mesh: { geometry, material, castShadow }, matrix }) => {
      const copy = Object.assign(new Mesh(geometry, material), { castShadow });
      copy.matrixWorld.copy(matrix);
      return copy;
    });
  const ray = new Raycaster();
  return (from: Vector3, point: Vector3): DrawnSurface[] => {
    ray.set(from, point.clone().sub(from).normalize());
    return ray
      .intersectObjects(meshes, false)
      .map((surface) => ({ away: surface.point.distanceTo(point), castsShadow: surface.object.castShadow }))
      .sort((a, b) => a.away - b.away);
  };
}

/** How far the nearest surface on a line lies from a point of that line, m. */
export function drawnRound(scene: Object3D, place: Vector3, reach: number): (from: Vector3, point: Vector3) => number {
  const surfacesOn = surfacesRound(scene, place, reach);
  return (from, point) => surfacesOn(from, point)[0]?.away ?? Number.POSITIVE_INFINITY;
}

/** It hangs in the scene, and nothing hides it. */
export function isShown(node: Object3D, scene: Object3D): boolean {
  if (node === scene) return true;
  return node.visible && node.parent !== null && isShown(node.parent, scene);
}

/** It is shown, and the renderer does not leave it out as lying beside the picture. */
export function isInPicture(node: Object3D, camera: Camera, scene: Object3D): boolean {
  if (!isShown(node, scene)) return false;
  if (!node.frustumCulled || !(node as Mesh).geometry) return true;
  view.setFromProjectionMatrix(toView.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse));
  return view.intersectsObject(node);
}

/** Where a planet's path line ends: each of its points is two corners of a ribbon. */
export function endOfLine({ geometry }: Mesh): Vector3 {
  const { drawRange, index } = geometry;
  const last = index!.getX(Math.min(drawRange.count, index!.count) - 1);
  return new Vector3().fromBufferAttribute(geometry.getAttribute('position'), last);
}

/** Goes up to the nearest thing of each name, and tells which of them are missing from the frame. */
export function findUnseen({ game, host, tank }: WholeGame, things: Iterable<SolidThing>): string[] {
  const { player, layers, frame, stage } = game;
  const look = (camera: FixedCamera | null): void => {
    if (layers.current) layers.current.inspection = camera;
    else frame.cameraOverride = camera ?? undefined;
  };
  const away = ({ pos }: SolidThing) => player.pos.distanceTo(pos);
  const nearest = new Map<string, SolidThing>();
  for (const thing of things) {
    const name = `${thing.kind} ${thing.name ?? ''}`;
    const known = nearest.get(name);
    if (thing.alive && (!known || away(thing) < away(known))) nearest.set(name, thing);
  }

  let drawn: Sphere[] = [];
  const { render } = stage.renderer;
  stage.renderer.render = (scene) => {
    drawn = drawnSpheres(scene);
  };
  tank.freezeSimulation(true);
  const unseen = [...nearest].filter(([, { pos, radius }]) => {
    const up = layers.spherical ? pos.clone().normalize() : new Vector3(0, 1, 0);
    const aside = new Vector3(0.3, 0.2, 1).cross(up).normalize();
    const position = pos
      .clone()
      .addScaledVector(up, 6 + radius / 2)
      .addScaledVector(aside, 10 + 1.5 * radius);
    look({ position, target: pos.clone() });
    for (let count = 0; count < FRAMES; count++) host.frame(50);
    const reach = radius + 1;
    return !drawn.some((sphere) => sphere.center.distanceTo(pos) < reach && sphere.radius < 2 * reach);
  });
  tank.freezeSimulation(false);
  look(null);
  stage.renderer.render = render;
  return unseen.map(([name, thing]) => `${name}, ${away(thing).toFixed(0)} m away`);
}

/** Clear things that hide whatever is drawn after them, as a shell its own core, and marks that the ground swallows. */
export function findVeils(scene: Object3D): string[] {
  const veils = new Set<string>();
  scene.traverse((node) => {
    if (!(node instanceof Mesh)) return;
    for (const material of [node.material].flat() as Material[]) {
      const { transparent, blending, depthWrite, opacity, type } = material;
      if (material.polygonOffset && material.polygonOffsetFactor + material.polygonOffsetUnits >= 0)
        veils.add(`${node.name} ${node.parent?.name} under the ground`);
      const isClear = transparent && blending !== NoBlending && (opacity < 0.8 || type === 'ShaderMaterial');
      // What is clear by its settings and drawn as if it were not hides even more.
      if ((isClear && depthWrite) || (opacity < 1 && !transparent))
        veils.add(`${node.name} ${node.parent?.name} ${type}`);
    }
  });
  return [...veils];
}

/** How hot each puff is that a scene shows within so many metres of a place: 0 is smoke, dust, steam or spray. */
export function puffsNear(scene: Object3D, place: Vector3, reach: number): number[] {
  const { visible, geometry } = scene.getObjectByName('billows') as Mesh<InstancedBufferGeometry>;
  const { ball, state } = geometry.attributes;
  const rows = Array.from({ length: visible ? geometry.instanceCount : 0 }, (_, row) => row);
  return rows
    .filter((row) => new Vector3().fromBufferAttribute(ball!, row).distanceTo(place) < reach)
    .map((row) => state!.getY(row));
}

export const isBurning = (puffs: readonly number[]): boolean => puffs.some((heat) => heat > 0.5);
