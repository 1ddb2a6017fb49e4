import {
  BackSide,
  DoubleSide,
  FrontSide,
  type InstancedMesh,
  type Material,
  type Mesh,
  MeshDepthMaterial,
  type MeshLambertMaterial,
  Object3D,
  type Texture,
} from 'three';
import { isEmpty } from './scene-batcher';

/** The side that throws the shadow, by the side that is seen. */
const SHADOW_SIDES = { [FrontSide]: BackSide, [BackSide]: FrontSide, [DoubleSide]: DoubleSide } as const;

/** Numbers that say nothing of a material's program. */
const OWN = new Set(['version', 'opacity', 'shininess', 'polygonOffsetFactor', 'polygonOffsetUnits']);

export function meshesOf(roots: readonly Object3D[]): Mesh[] {
  const meshes: Mesh[] = [];
  for (const root of roots) root.traverse((node) => isDrawn(node) && meshes.push(node as Mesh));
  return meshes;
}

/** Those that a picture would show now. */
export function shownMeshesOf(roots: readonly Object3D[]): Mesh[] {
  const meshes: Mesh[] = [];
  for (const root of roots) {
    root.traverseVisible((node) => isDrawn(node) && !isEmpty(node as Mesh) && meshes.push(node as Mesh));
  }
  return meshes;
}

/** Also points, lines and sprites. */
const isDrawn = (node: Object3D): boolean => 'material' in node && 'geometry' in node;

/**
 * A parent of one stand-in for each kind of program among the meshes, to be handed to the renderer's `compile`: it would
 * work out the program of every single mesh. `known` holds the kinds that need none any more.
 */
export function programSamples(meshes: readonly Mesh[], known: Set<string>): Object3D {
  const samples = new Object3D();
  for (const mesh of meshes) {
    const kind = meshKind(mesh);
    for (const material of [mesh.material].flat()) {
      // Most meshes share their material, and most materials their program.
      if (isNew(`${material.id} ${kind}`, known) && isNew(`${materialKind(material)} ${kind}`, known))
        samples.children.push(standIn(mesh, material));
    }
  }
  return samples;
}

/** The same for the shadow pass. Meshes are given their shadows by distance, so all of them count. */
export function shadowSamples(meshes: readonly Mesh[], known: Set<string>): Object3D {
  const samples = new Object3D();
  for (const mesh of meshes) {
    if (!mesh.isMesh) continue;
    for (const material of [mesh.material].flat()) {
      if (material.transparent && !mesh.castShadow) continue;
      if (isNew(shadowKind(mesh, material), known)) samples.children.push(standIn(mesh, depthMaterial(mesh, material)));
    }
  }
  return samples;
}

function isNew(kind: string, known: Set<string>): boolean {
  if (known.has(kind)) return false;
  known.add(kind);
  return true;
}

/** Materials of one kind share a program: they differ at most in colours, strengths and the pictures of their maps. */
export function materialKind(material: Material): string {
  if ('isShaderMaterial' in material) return `own ${material.id}`;
  const traits = [material.type, material.customProgramCacheKey(), JSON.stringify(material.defines)];
  // A twin for batches inherits all of them.
  for (const name in material) {
    const value: unknown = material[name as keyof Material];
    if (value === true || (value as Texture | null)?.isTexture) traits.push(name);
    // Constants are whole numbers; of a strength, three asks only whether there is any.
    else if (typeof value === 'number' && value > 0 && !OWN.has(name)) traits.push(name, String(Math.ceil(value)));
  }
  return traits.join();
}

/** The mesh as it is, in another material and alone. */
function standIn(mesh: Mesh, material: Material): Object3D {
  return Object.create(mesh, { material: { value: material }, children: { value: [] } });
}

/** What the renderer reads off a mesh for its program. */
function meshKind(mesh: Mesh): string {
  const { isInstancedMesh, instanceColor } = mesh as InstancedMesh;
  const { attributes, morphAttributes } = mesh.geometry;
  const { color, normal, tangent, uv } = attributes;
  const form = `${Boolean(normal)} ${Boolean(tangent)} ${Boolean(uv)} ${color?.itemSize}`;
  const morphs = `${Object.keys(morphAttributes)} ${morphAttributes.position?.length}`;
  return `${mesh.type} ${isInstancedMesh} ${Boolean(instanceColor)} ${form} ${morphs}`;
}

function shadowKind(mesh: Mesh, material: Material): string {
  const { map, alphaMap } = material as MeshLambertMaterial;
  return [
    meshKind(mesh),
    mesh.customDepthMaterial?.customProgramCacheKey(),
    material.shadowSide ?? SHADOW_SIDES[material.side],
    Boolean(map),
    Boolean(alphaMap),
    material.alphaTest > 0,
  ].join();
}

/** As the renderer sets its own up for the shadow pass. */
function depthMaterial({ customDepthMaterial }: Mesh, material: Material): Material {
  const depth = new MeshDepthMaterial();
  if (customDepthMaterial) {
    depth.copy(customDepthMaterial as MeshDepthMaterial);
    depth.onBeforeCompile = customDepthMaterial.onBeforeCompile;
    depth.customProgramCacheKey = customDepthMaterial.customProgramCacheKey;
  }
  const { map, alphaMap, alphaTest, side, shadowSide } = material as MeshLambertMaterial;
  return Object.assign(depth, { map, alphaMap, alphaTest, side: shadowSide ?? SHADOW_SIDES[side] });
}
