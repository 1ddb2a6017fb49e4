import { CanvasTexture, DataTexture, InstancedMesh, type Mesh, type Object3D, type Texture } from 'three';

/**
 * Takes a scene's buffers and painted textures off the graphics card. The renderer sends each again when it is next
 * drawn; materials are left alone, so no shader is linked anew.
 */
export function freeGraphicsCopies(scene: Object3D): void {
  scene.traverse((node) => {
    const { geometry, material } = node as Partial<Mesh>;
    geometry?.dispose();
    if (node instanceof InstancedMesh) node.dispose();
    for (const worn of [material ?? []].flat()) {
      if ('map' in worn && isPainted(worn.map)) worn.map.dispose();
      if ('emissiveMap' in worn && isPainted(worn.emissiveMap)) worn.emissiveMap.dispose();
    }
  });
}

/** A picture from a file would have to be decoded again. */
const isPainted = (map: unknown): map is Texture => map instanceof DataTexture || map instanceof CanvasTexture;
