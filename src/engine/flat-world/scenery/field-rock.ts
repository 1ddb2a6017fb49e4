import { IcosahedronGeometry, Mesh, type Object3D } from 'three';
import type { GameRandom } from '../../../math/random-streams';
import type { HeightAt } from '../../contracts/ground-queries';
import type { BodyKit } from '../../contracts/physics-host';
import { structureMaterial } from '../../structures/model/structure-geometry';
import { Boulder } from './boulder';

export interface FieldRockContext {
  random: GameRandom;
  scene: Object3D;
  physics: BodyKit;
  height: HeightAt;
  register(rock: FieldRock): void;
}

const form = new IcosahedronGeometry(0.5, 1);
const GREYS = [0x8a857c, 0x7a756d, 0x99938a];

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
  const mesh = new Mesh(form, structureMaterial(GREYS[random.int(0, 2)] as number));
  const [width, tallness, depth] = [random.range(0.8, 1.5), random.range(0.7, 1.2), random.range(0.8, 1.5)];
  mesh.scale.set(width, tallness, depth).multiplyScalar(size);
  mesh.position.set(x, height(x, z) + 0.25 * size, z);
  mesh.rotation.set(random.range(0, Math.PI), random.range(0, Math.PI), random.range(0, Math.PI));
  mesh.castShadow = true;
  mesh.receiveShadow = true;
  scene.add(mesh);
  return mesh;
}
