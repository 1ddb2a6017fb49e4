import { type InstancedMesh, Matrix4, type Mesh, type Object3D, Raycaster, type Sphere, Vector3 } from 'three';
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

/** All meshes that a frame draws, seen from its `render`. */
function drawnMeshes(scene: Object3D): Mesh[] {
  const meshes: Mesh[] = [];
  scene.traverseVisible((node) => {
    const { isMesh, geometry, layers, name, parent } = node as Mesh;
    if (!isMesh || GREENERY.has(name) || GREENERY.has(parent?.name ?? '')) return;
    if (layers.mask === 1 && geometry.drawRange.count > 0 && (node as InstancedMesh).count !== 0) {
      meshes.push(node as Mesh);
    }
  });
  return meshes;
}

/** The bounding spheres of all meshes that a frame draws, and of each copy of a batch. */
export function drawnSpheres(scene: Object3D): Sphere[] {
  const spheres: Sphere[] = [];
  const matrix = new Matrix4();
  for (const mesh of drawnMeshes(scene)) {
    const { geometry } = mesh;
    if (!geometry.boundingSphere) geometry.computeBoundingSphere();
    mesh.updateWorldMatrix(true, false);
    const batch = mesh as InstancedMesh;
    if (!batch.isInstancedMesh) spheres.push(geometry.boundingSphere!.clone().applyMatrix4(mesh.matrixWorld));
    else {
      for (let index = 0; index < batch.count; index++) {
        batch.getMatrixAt(index, matrix);
        spheres.push(geometry.boundingSphere!.clone().applyMatrix4(matrix.premultiply(mesh.matrixWorld)));
      }
    }
  }
  return spheres;
}

/** A frame's surfaces: `offBy` tells how far the nearest one on a line lies from a point of that line, m. */
export function drawnSurfaces(scene: Object3D): { offBy(from: Vector3, point: Vector3): number } {
  const meshes = drawnMeshes(scene);
  // Batches are filled anew for each frame.
  for (const mesh of meshes) if ((mesh as InstancedMesh).isInstancedMesh) (mesh as InstancedMesh).boundingSphere = null;
  const ray = new Raycaster();
  return {
    offBy(from, point) {
      ray.set(from, point.clone().sub(from).normalize());
      const surfaces = ray.intersectObjects(meshes, false);
      return Math.min(Number.POSITIVE_INFINITY, ...surfaces.map((surface) => surface.point.distanceTo(point)));
    },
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
