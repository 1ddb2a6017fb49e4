import type { InstancedMesh, WebGLRenderer } from 'three';

/**
 * Some meshes have copies only in the shadow pass, others only in the picture. In the other pass three would still set
 * their program, uniforms and buffers, to draw nothing.
 */
export function skipEmptyCalls(renderer: Pick<WebGLRenderer, 'renderBufferDirect'>): void {
  const draw = renderer.renderBufferDirect.bind(renderer);
  renderer.renderBufferDirect = (camera, scene, geometry, material, object, group) => {
    if ((object as InstancedMesh).count !== 0) draw(camera, scene, geometry, material, object, group);
  };
}
