import { AdditiveBlending, Color, type Object3D, PlaneGeometry, ShaderMaterial } from 'three';
import type { Triple } from '../../../math/vectors';
import { addMesh, type MeshOf } from '../../cell-creatures/meshes';

const SQUARE = new PlaneGeometry(2, 2);

const VERTEX = `
varying vec2 vPlace;
void main() {
  vPlace = position.xy;
  gl_Position = projectionMatrix * (modelViewMatrix[3] + vec4(position.xy * length(modelMatrix[0].xyz), 0.0, 0.0));
}`;

const FRAGMENT = `
uniform vec3 tint;
uniform float strength;
varying vec2 vPlace;
void main() {
  float within = max(0.0, 1.0 - length(vPlace));
  gl_FragColor = vec4(tint, strength * within * within);
  #include <colorspace_fragment>
}`;

export class HaloMaterial extends ShaderMaterial {
  declare uniforms: { tint: { value: Color }; strength: { value: number } };

  constructor(colour = 0xffffff, strength = 1) {
    super({ vertexShader: VERTEX, fragmentShader: FRAGMENT, transparent: true, depthWrite: false });
    this.blending = AdditiveBlending;
    this.uniforms = { tint: { value: new Color(colour) }, strength: { value: strength } };
  }
}

/** Light that the water scatters round something bright. It faces the camera, and fog does not dim it. */
export function addHalo(
  parent: Object3D,
  position: Readonly<Triple>,
  radius: number,
  colour: number,
  strength: number,
): MeshOf<HaloMaterial> {
  return addMesh(parent, SQUARE, new HaloMaterial(colour, strength), position, radius);
}
