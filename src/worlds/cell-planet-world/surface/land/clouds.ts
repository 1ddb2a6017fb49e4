import { IcosahedronGeometry, InstancedMesh, Matrix4, MeshLambertMaterial, Quaternion, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { GOLDEN_ANGLE } from '../../../../math/golden-spiral';
import type { RandomStream } from '../../../../math/random-streams';
import type { Triple } from '../../../../math/vectors';
import { editShaders } from '../../../../models/kit/patch-shader';
import { CLEAR, LAYER_ORDER } from './land-materials';

const CLUSTERS = 7;
/** Over the base radius, m. */
const ALTITUDE = 30;
const PUFFS: readonly Triple[] = [
  [-6, 0, 0],
  [-1, 3, 0],
  [4, 4, 1],
  [8, 0, 0],
  [-2, -1, -4],
  [3, -1, 4],
];

/** Vapour is lit right through, and thins out at its rim: that hides the facets, and where two puffs meet. */
const VAPOUR = /* glsl */ `
outgoingLight = 0.9 * outgoingLight + diffuseColor.rgb * vec3(0.8, 0.88, 1.05);
diffuseColor.a *= smoothstep(0.2, 0.7, dot(normal, normalize(vViewPosition))) * smoothstep(3.0, 14.0, length(vViewPosition));`;

export function makeClouds(radius: number, random: RandomStream): InstancedMesh {
  const material = new MeshLambertMaterial({ ...CLEAR, color: 0xfffbef, opacity: 0.88 });
  editShaders(material, 'cell-clouds', {
    fragment: [{ before: '#include <opaque_fragment>', put: VAPOUR }],
  });
  const clouds = new InstancedMesh(new IcosahedronGeometry(1, 1), material, CLUSTERS * PUFFS.length);
  clouds.name = 'cloud-puffs';
  clouds.renderOrder = LAYER_ORDER.capsule;
  for (let cluster = 0; cluster < CLUSTERS; cluster++) {
    const y = 0.84 - 0.24 * cluster;
    const azimuth = GOLDEN_ANGLE * cluster;
    const up = new Vector3(Math.cos(azimuth), 0, Math.sin(azimuth)).multiplyScalar(Math.sqrt(1 - y * y)).setY(y);
    const turn = new Quaternion().setFromUnitVectors(UP, up);
    PUFFS.forEach((offset, puff) => {
      const middle = new Vector3(...offset).applyQuaternion(turn).addScaledVector(up, radius + ALTITUDE);
      const size = new Vector3(5 + 2 * random(), 3.1 + 1.5 * random(), 4 + 2 * random());
      clouds.setMatrixAt(PUFFS.length * cluster + puff, new Matrix4().compose(middle, turn, size));
    });
  }
  return clouds;
}
