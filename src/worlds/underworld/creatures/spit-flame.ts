import {
  AdditiveBlending,
  type Blending,
  BufferAttribute,
  Color,
  Group,
  LatheGeometry,
  Mesh,
  MeshBasicMaterial,
  NormalBlending,
  Vector2,
} from 'three';
import { editShaders } from '../../../models/kit/patch-shader';

/** Radius and place along the flight, m, from the tip of the tail to the head. */
const OUTLINE = [
  [0, -4.6],
  [0.16, -3],
  [0.4, -1.6],
  [0.62, -0.5],
  [0.66, 0],
  [0.48, 0.45],
  [0, 0.68],
] as const;
const TONGUES = 5;

/** A drop that flies along +z, its tail split into tongues; one colour for each point of the outline. */
function drop(colours: readonly number[]): LatheGeometry {
  const geometry = new LatheGeometry(
    OUTLINE.map(([radius, along]) => new Vector2(radius, along)),
    4 * TONGUES,
  ).rotateX(Math.PI / 2);
  const places = geometry.getAttribute('position');
  const paints = new BufferAttribute(new Float32Array(3 * places.count), 3);
  const colour = new Color();
  for (let index = 0; index < places.count; index++) {
    colour.set(colours[index % OUTLINE.length]!).toArray(paints.array, 3 * index);
    const isGap = Math.floor(index / OUTLINE.length) % 4 === 2;
    if (isGap && places.getZ(index) < 0) places.setZ(index, 0.5 * places.getZ(index));
  }
  return geometry.setAttribute('color', paints);
}

/** Thin at its outline; and whoever it flies past must still see the cave: between 12 m and 3 m from the eye it fades out. */
const SOFT = /* glsl */ `
float depth = abs(dot(normalize(vFlameFace), normalize(vFlamePlace)));
diffuseColor.a *= depth * smoothstep(0.0, 0.8, depth) * smoothstep(3.0, 12.0, length(vFlamePlace));`;

function softFlame(blending: Blending): MeshBasicMaterial {
  const material = new MeshBasicMaterial({
    vertexColors: true,
    toneMapped: false,
    transparent: true,
    depthWrite: false,
    blending,
  });
  const varyings = 'varying vec3 vFlameFace, vFlamePlace;';
  return editShaders(material, 'spit-flame', {
    vertex: [
      { after: '#include <common>', put: varyings },
      { after: '#include <project_vertex>', put: 'vFlameFace = normalMatrix * normal;\nvFlamePlace = mvPosition.xyz;' },
    ],
    fragment: [
      { after: '#include <common>', put: varyings },
      { after: '#include <color_fragment>', put: SOFT },
    ],
  });
}

const core = new Mesh(
  drop([0xb01800, 0xe03400, 0xff5a08, 0xff8c14, 0xffb42c, 0xffdc60, 0xfff4b0]),
  softFlame(NormalBlending),
);
const blaze = new Mesh(
  drop([0x000000, 0x300400, 0x801400, 0xb02c00, 0xb03800, 0xb04800, 0xb06010]).scale(1.7, 1.7, 1.5),
  softFlame(AdditiveBlending),
);
// Inside the blaze, or it would be washed over by it.
core.renderOrder = 1;

/** What a bat spits. All share their geometries and materials; nobody frees them. */
export function spitFlame(): Group {
  return new Group().add(core.clone(), blaze.clone());
}
