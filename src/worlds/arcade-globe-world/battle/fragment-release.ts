import { Box3, Mesh, Vector3 } from 'three';
import type { ChainInfo } from '../../../engine/contracts/game-entity';
import type { DebrisPool } from '../../../engine/library';
import { GameplayRandom } from '../../../math/random-streams';
import type { GlobeHost } from '../world/collaborators';
import type { WorldCombatCallbacks } from './combat-callbacks';

const STILL = { x: 0, y: 0, z: 0 };
const THINNEST = 0.04; // m

const bounds = new Box3();
const size = new Vector3();
const scale = new Vector3();
const turning = new Vector3();

/** How whatever breaks on the globe becomes debris. Large pieces leave as fast as small ones. */
export class FragmentRelease {
  /** The chain of fragments that come without one of their own: set while an explosion is applied. */
  debrisCause: ChainInfo | undefined;
  private readonly random: GameplayRandom;

  constructor(
    private readonly host: Pick<GlobeHost, 'ctx' | 'scene'>,
    private readonly pool: DebrisPool,
  ) {
    this.random = new GameplayRandom(host.ctx.seed);
  }

  readonly detach: WorldCombatCallbacks['detach'] = (mesh, velocity = STILL, spin = 2.5, chain = this.debrisCause) => {
    const { random, host } = this;
    mesh.updateWorldMatrix(true, true);
    if (mesh instanceof Mesh) {
      const { geometry, material } = mesh;
      if (!geometry.boundingBox) geometry.computeBoundingBox();
      geometry.boundingBox.getSize(size).multiply(mesh.getWorldScale(scale));
      // The rig that it came from frees its paint.
      if (material.userData?.fleetSkin) mesh.material = host.ctx.supplies.tankPaint.cloneFleetMaterial(material);
    } else bounds.setFromObject(mesh).getSize(size);
    size.set(Math.abs(size.x), Math.abs(size.y), Math.abs(size.z)).clampScalar(THINNEST, Number.POSITIVE_INFINITY);
    host.scene.attach(mesh);
    mesh.visible = mesh.castShadow = mesh.receiveShadow = true;
    if (typeof spin === 'number')
      turning.set(random.next(), random.next(), random.next()).subScalar(0.5).multiplyScalar(spin);
    else turning.copy(spin);
    return this.pool.add(mesh, size, velocity, turning, chain);
  };
}
