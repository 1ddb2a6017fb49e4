import { type BufferGeometry, IcosahedronGeometry, Mesh, type Object3D, Sphere, Vector3 } from 'three';
import type { GameRandom } from '../../../math/random-streams';
import type { HeightAt } from '../../contracts/ground-queries';
import type { BodyKit } from '../../contracts/physics-host';
import { Boulder } from './boulder';
import { weatheredStone } from './weathered-stone';

interface FieldRockContext {
  random: GameRandom;
  scene: Object3D;
  physics: BodyKit;
  height: HeightAt;
  register(rock: FieldRock): void;
}

const GREYS = [0x8a857c, 0x7a756d, 0x99938a].map(weatheredStone);
const form = hewnStone();

/** A rock that lies about on the flat map. It takes eight draws from the map's stream. */
export class FieldRock extends Boulder {
  static override readonly className = 'FieldRock';

  constructor(ctx: FieldRockContext, x: number, z: number) {
    super(ctx.physics, rockMesh(ctx, x, z), ctx.height);
    ctx.register(this);
  }
}

function rockMesh({ random, scene, height }: FieldRockContext, x: number, z: number): Mesh {
  const size = random.range(2.5, 7);
  const mesh = new Mesh(form, GREYS[random.int(0, 2)]);
  const [width, tallness, depth] = [random.range(0.8, 1.5), random.range(0.7, 1.2), random.range(0.8, 1.5)];
  mesh.scale.set(width, tallness, depth).multiplyScalar(size);
  mesh.position.set(x, height(x, z) + 0.25 * size, z);
  mesh.rotation.set(random.range(0, Math.PI), random.range(0, Math.PI), random.range(0, Math.PI));
  mesh.castShadow = true;
  mesh.receiveShadow = true;
  scene.add(mesh);
  return mesh;
}

/**
 * A ball with dents and edges. It rests and rolls on the ball that its bounds name: the corners stand out of it, so that
 * whichever side is down reaches the ground.
 */
function hewnStone(): BufferGeometry {
  const geometry = new IcosahedronGeometry(0.5, 1);
  const corners = geometry.getAttribute('position');
  const corner = new Vector3();
  for (let index = 0; index < corners.count; index++) {
    corner.fromBufferAttribute(corners, index);
    const dent = Math.sin(9 * corner.x + 4) * Math.sin(7 * corner.y + 2) * Math.sin(8 * corner.z + 1);
    corner.multiplyScalar(1.08 + 0.16 * dent);
    corners.setXYZ(index, corner.x, corner.y, corner.z);
  }
  geometry.computeVertexNormals();
  geometry.boundingSphere = new Sphere(new Vector3(), 0.5);
  return geometry;
}
