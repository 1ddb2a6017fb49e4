import {
  Box3,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  Mesh,
  MeshBasicMaterial,
  type MeshBasicMaterialParameters,
  PlaneGeometry,
  Sphere,
} from 'three';
import { editShaders } from '../../models/kit/patch-shader';

interface SpeckLook extends MeshBasicMaterialParameters {
  /** What one covers of half the frame's height from a metre away, at any zoom. */
  size: number;
  /** The share of its radius from which on it thins out; without it, only its map gives it a shape. */
  core?: number;
}

const BEFORE_MAIN = 'void main() {';

/** See-through specks that face the eye. No points, because many graphics cards cut those off at 255 or 511 pixels. */
export class Specks extends Mesh<InstancedBufferGeometry, MeshBasicMaterial> {
  readonly places: InstancedBufferAttribute;

  /** `places`: three numbers for each speck. */
  constructor(places: Float32Array, { size, core, ...look }: SpeckLook) {
    const square = new PlaneGeometry(2, 2);
    const geometry = new InstancedBufferGeometry();
    geometry.setIndex(square.index);
    for (const name of ['position', 'uv']) geometry.setAttribute(name, square.getAttribute(name));
    super(geometry, new MeshBasicMaterial({ transparent: true, depthWrite: false, ...look }));
    this.places = new InstancedBufferAttribute(places, 3);
    geometry.setAttribute('place', this.places);
    geometry.boundingSphere = new Box3().setFromBufferAttribute(this.places).getBoundingSphere(new Sphere());
    const fade = core === undefined ? '' : `diffuseColor.a *= 1.0 - smoothstep(${core}, 1.0, length(vCorner));`;
    editShaders(this.material, `specks-${size}-${core}`, {
      vertex: [
        { before: BEFORE_MAIN, put: 'attribute vec3 place;\nvarying vec2 vCorner;' },
        { after: '#include <begin_vertex>', put: 'transformed = place;\nvCorner = position.xy;' },
        {
          after: '#include <project_vertex>',
          put: `mvPosition.xy += ${size / 2} * vCorner / projectionMatrix[1][1];\ngl_Position = projectionMatrix * mvPosition;`,
        },
      ],
      fragment: [
        { before: BEFORE_MAIN, put: 'varying vec2 vCorner;' },
        { after: '#include <color_fragment>', put: fade },
      ],
    });
  }
}
