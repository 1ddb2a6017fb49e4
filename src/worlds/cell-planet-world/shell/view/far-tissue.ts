import { BufferAttribute, BufferGeometry, DoubleSide, Mesh, type Object3D, ShaderMaterial, Vector3 } from 'three';
import { fromLevel } from '../../../../math/attitude';
import { lcgRandom } from '../../../../math/random-streams';
import { fibonacciDirection } from '../../surface/arcs';

const CELLS = 170;
const CORNERS = 36;
/** A higher power gives sharper corners. */
const ROUNDING = 7;
/** Of the way to its neighbours, a cell fills this share. */
const FILL = 0.99;

const VERTEX = /* glsl */ `
attribute vec4 cell;
uniform float time;
varying vec4 vCell;
varying vec3 vWay;
void main() {
  vCell = cell;
  vWay = position + 0.006 * sin(9.0 * position.yzx + 0.35 * time);
  gl_Position = (projectionMatrix * vec4(mat3(viewMatrix) * vWay, 1.0)).xyww;
}`;

/** `vCell` holds the place from the nucleus in cell radii, the share of the way to the wall, and the cell's tone. */
const FRAGMENT = /* glsl */ `
uniform float time;
varying vec4 vCell;
varying vec3 vWay;
void main() {
  float wall = pow(max(0.0, vCell.z), 9.0);
  float fromNucleus = length(vCell.xy) / (0.2 + 0.16 * fract(7.0 * vCell.w));
  float nucleus = (1.0 - smoothstep(0.9, 1.1, fromNucleus)) * (0.45 + 0.55 * fromNucleus * fromNucleus);
  vec3 tint = vCell.w < 0.3 ? vec3(1.0, 0.8, 0.86) : vCell.w < 0.6 ? vec3(0.72, 0.97, 0.9) : vec3(0.5, 0.62, 0.92);
  float breath = 0.85 + 0.15 * sin(0.5 * time + 40.0 * vCell.w);
  float cover = (0.1 + 0.14 * vCell.z * vCell.z + 0.34 * wall + 0.24 * nucleus) * (1.0 - smoothstep(0.965, 1.0, vCell.z));
  float overHorizon = smoothstep(-0.3, 0.3, dot(normalize(vWay), normalize(cameraPosition)));
  gl_FragColor = vec4(mix(tint, vec3(1.0, 0.98, 0.93), max(wall, 0.5 * nucleus)), cover * breath * overHorizon);
}`;

/** One fan for each cell, out to where its neighbours begin. */
function packCells(): BufferGeometry {
  const random = lcgRandom(2207);
  const wobble = () => new Vector3(random() - 0.5, random() - 0.5, random() - 0.5).multiplyScalar(0.2);
  const middles = Array.from({ length: CELLS }, (_, index) =>
    fibonacciDirection(index, CELLS).add(wobble()).normalize(),
  );
  const positions: number[] = [];
  const cells: number[] = [];
  const indices: number[] = [];
  const outward = new Vector3();
  for (const middle of middles) {
    const neighbours = middles.filter((other) => other !== middle && other.dot(middle) > 0.8);
    const first = positions.length / 3;
    const [across, along, tone] = [0.5 * (random() - 0.5), 0.5 * (random() - 0.5), random()];
    positions.push(...middle);
    cells.push(across, along, 0, tone);
    for (let corner = 0; corner < CORNERS; corner++) {
      const [cos, sin] = [Math.cos((2 * Math.PI * corner) / CORNERS), Math.sin((2 * Math.PI * corner) / CORNERS)];
      fromLevel(middle, cos, 0, sin, outward);
      const nearness = neighbours.map((other) => Math.max(0, outward.dot(other) / (1 - middle.dot(other))) ** ROUNDING);
      const reach = FILL * nearness.reduce((sum, one) => sum + one) ** (-1 / ROUNDING);
      positions.push(...outward.multiplyScalar(reach).add(middle).normalize());
      const inRadii = reach * Math.sqrt(CELLS / 4);
      cells.push(across + cos * inRadii, along + sin * inRadii, 1, tone);
      indices.push(first, first + 1 + corner, first + 1 + ((corner + 1) % CORNERS));
    }
  }
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array(positions), 3))
    .setAttribute('cell', new BufferAttribute(new Float32Array(cells), 4))
    .setIndex(indices);
}

/** Pale cells behind the blue of the sky. They stand still like stars, and so show the planet roll under the tank. */
export class FarTissue {
  readonly mesh: Mesh;
  /** s */
  readonly time = { value: 0 };

  constructor(scene: Object3D) {
    const material = new ShaderMaterial({
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      uniforms: { time: this.time },
      transparent: true,
      depthWrite: false,
      side: DoubleSide,
    });
    this.mesh = new Mesh(packCells(), material);
    Object.assign(this.mesh, { name: 'cell-planet-far-tissue', frustumCulled: false, renderOrder: -100 });
    scene.add(this.mesh);
  }
}
