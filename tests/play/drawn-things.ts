import {
  type BufferAttribute,
  type InstancedMesh,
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
/** Far things are looked at in every twelfth frame only. */
const FRAMES = 13;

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

/** Where a planet's path line ends: each of its points is two corners of a ribbon. */
export function endOfLine({ geometry }: Mesh): Vector3 {
  return new Vector3().fromBufferAttribute(geometry.getAttribute('position'), geometry.drawRange.count / 3);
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

/** Clear things that hide whatever is drawn after them, as a shell its own core. */
export function findVeils(scene: Object3D): string[] {
  const veils = new Set<string>();
  scene.traverse((node) => {
    if (!(node instanceof Mesh)) return;
    for (const { transparent, blending, depthWrite, opacity, type } of [node.material].flat() as Material[]) {
      const isClear = transparent && blending !== NoBlending && (opacity < 0.8 || type === 'ShaderMaterial');
      if (isClear && depthWrite) veils.add(`${node.name} ${node.parent?.name} ${type}`);
    }
  });
  return [...veils];
}
