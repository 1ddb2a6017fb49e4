import { InstancedMesh, Matrix4, type Object3D, Quaternion, SphereGeometry, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { lcgRandom } from '../../../../math/random-streams';
import { TissueMaterial } from '../../../cell-creatures';
import type { LakeDistrict } from '../../../planet-trajectory';
import type { DistrictGround } from './district-ground';
import { CLEAR, LAND_FINISH, LAYER_ORDER } from './land-materials';

/** m: the least and the span of the way from the water and of the size, and the room left beside the meridian. */
const SPREAD = {
  compact: { count: 14, beyond: [0.8, 2], size: [0.4, 0.8], meridian: 5 },
  detailed: { count: 42, beyond: [20, 25], size: [1, 3.2], meridian: 24 },
} as const;
const ATTEMPTS = 60;

function shorePlaces(district: LakeDistrict, { layout }: DistrictGround, seed: number) {
  const random = lcgRandom(seed + 149 * district.id.length);
  const spread = layout.compact ? SPREAD.compact : SPREAD.detailed;
  const places: { point: Vector3; size: number }[] = [];
  for (let attempt = 0; attempt < ATTEMPTS && places.length < spread.count; attempt++) {
    const angle = 2 * Math.PI * random();
    const { u, v } = layout.waterPoint(district, angle, 1, spread.beyond[0] + spread.beyond[1] * random());
    const point = layout.point(district, u, v);
    const size = spread.size[0] + spread.size[1] * random();
    if (Math.abs(point.x) >= spread.meridian + 2 * size) places.push({ point, size });
  }
  return places;
}

/** Clear bubbles with a core, on the dry side of a shore. */
export function addShoreBulbs(group: Object3D, district: LakeDistrict, ground: DistrictGround, seed: number): void {
  const places = shorePlaces(district, ground, seed);
  const ball = new SphereGeometry(1, 10, 7);
  const add = (name: string, material: TissueMaterial, lift: number, shape: Vector3): InstancedMesh => {
    const mesh = new InstancedMesh(ball, material, SPREAD.detailed.count);
    mesh.name = name;
    mesh.count = places.length;
    places.forEach(({ point, size }, index) => {
      const normal = ground.normalAt(point);
      const middle = point.clone().addScaledVector(normal, lift * size);
      const turn = new Quaternion().setFromUnitVectors(UP, normal);
      mesh.setMatrixAt(index, new Matrix4().compose(middle, turn, shape.clone().multiplyScalar(size)));
    });
    group.add(mesh);
    return mesh;
  };
  const color = district.kind === 'infected' ? 0xca8d91 : 0xc9bf8a;
  const skin = new TissueMaterial({ ...LAND_FINISH, ...CLEAR, color, opacity: 0.38, roughness: 0.26 });
  const core = new TissueMaterial({ ...LAND_FINISH, color: 0xd0d8a8, roughness: 0.36 });
  // After the water, which lies behind them from every side.
  add('shore-vesicles', skin, 0.52, new Vector3(1, 0.7, 0.8)).renderOrder = LAYER_ORDER.capsule;
  add('shore-vesicle-contents', core, 0.5, new Vector3(0.27, 0.35, 0.28)).castShadow = ground.quality > 0;
}
