import {
  type InstancedBufferGeometry,
  type InstancedMesh,
  Matrix4,
  Mesh,
  type Object3D,
  Raycaster,
  type Sphere,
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
      for (let index = 0; index < batch.count; index++) {
        const matrix = new Matrix4();
        batch.getMatrixAt(index, matrix);
        add(batch, matrix.premultiply(node.matrixWorld));
      }
    }
  });
  return copies;
}

export const drawnSpheres = (scene: Object3D): Sphere[] => drawnCopies(scene).map(({ sphere }) => sphere);

/** What a frame draws round a place: how far the nearest surface on a line lies from a point of that line, m. */
export function drawnRound(scene: Object3D, place: Vector3, reach: number): (from: Vector3, point: Vector3) => number {
  const meshes = drawnCopies(scene)
    .filter(({ sphere }) => sphere.distanceToPoint(place) < reach)
    .map(({ mesh: { geometry, material }, matrix }) => {
      const copy = new Mesh(geometry, material);
      copy.matrixWorld.copy(matrix);
      return copy;
    });
  const ray = new Raycaster();
  return (from, point) => {
    ray.set(from, point.clone().sub(from).normalize());
    const surfaces = ray.intersectObjects(meshes, false);
    return Math.min(Number.POSITIVE_INFINITY, ...surfaces.map((surface) => surface.point.distanceTo(point)));
  };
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
