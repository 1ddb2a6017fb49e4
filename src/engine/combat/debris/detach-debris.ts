import { type Material, type Mesh, type Object3D, Vector3 } from 'three';
import type { GameRandom } from '../../../math/random-streams';
import { clamp } from '../../../math/scalars';
import type { Detach } from '../../contracts/debris';
import type { ChainInfo } from '../../contracts/game-entity';
import type { DebrisPool } from './debris-pool';

interface DebrisReleaseOptions {
  scene: Object3D;
  pool: DebrisPool;
  random: Pick<GameRandom, 'range'>;
  /** A fragment's own copy of a tank's paint, which the tank's rig would free. */
  cloneTankPaint(paint: Material): Material;
}

const STILL = { x: 0, y: 0, z: 0 };

const velocityOut = new Vector3();
const spinOut = new Vector3();

function castNoShadow(object: Object3D): void {
  object.castShadow = false;
  object.receiveShadow = true;
}

/** How whatever breaks on the flat map becomes debris. */
export class DebrisRelease {
  /** The chain of fragments that are released without one of their own: set while an explosion is applied. */
  debrisCause: ChainInfo | undefined;

  constructor(private readonly options: DebrisReleaseOptions) {}

  readonly detachDebris: Detach = (mesh, { x, y, z } = STILL, spin = 7, chain = this.debrisCause) => {
    const { scene, pool, random, cloneTankPaint } = this.options;
    const drawn = mesh as Mesh;
    if (drawn.isMesh && !Array.isArray(drawn.material) && drawn.material.userData.fleetSkin) {
      drawn.material = cloneTankPaint(drawn.material);
    }
    scene.attach(mesh);
    mesh.traverse(castNoShadow);

    spinOut.set(random.range(-spin, spin), random.range(-spin, spin), random.range(-spin, spin));
    const { scale } = mesh;
    // Large pieces leave slower.
    const pace = clamp(2 / Math.cbrt(Math.max(0.1, scale.x * scale.y * scale.z)), 0.35, 1.3);
    return pool.add(mesh, scale, velocityOut.set(x, y, z).multiplyScalar(pace), spinOut, chain);
  };
}
