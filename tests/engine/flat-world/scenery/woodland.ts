import type { HeightAt } from '../../../../src/engine/contracts/ground-queries';
import { Tree, type TreeContext, type TreeOptions } from '../../../../src/engine/flat-world/scenery/tree';
import { GameplayRandom } from '../../../../src/math/random-streams';
import type { Point3 } from '../../../../src/math/vectors';
import { structureYard } from '../../structures/structure-yard';

/** The structure yard with what trees need on top. */
export function woodland({
  profile = 'classic' as 'classic' | 'wide',
  seed = 1,
  ground = ((): number => 0) as HeightAt,
} = {}) {
  const yard = structureYard({ ground });
  const random = new GameplayRandom(seed);
  /** How fast each chip and leaf sinks, m/s². */
  const particles: number[] = [];
  const released: Tree[] = [];
  const animated: Tree[] = [];
  /** Where wood was heard to break. */
  const cracks: Point3[] = [];
  const context: TreeContext = {
    profile: { id: profile },
    seed,
    random,
    scene: yard.scene,
    physics: yard.physics,
    height: ground,
    register: (tree) => void yard.entities.push(tree),
    animate: (tree) => void animated.push(tree),
    releaseView: (tree) => void released.push(tree),
    detach: yard.context.detach,
    effects: { spawnParticle: (...particle) => void particles.push(particle[12]?.gr ?? 0) },
    crack: (place) => void cracks.push({ ...place }),
  };
  const plant = (x: number, z: number, conifer = false, options?: TreeOptions) =>
    new Tree(context, x, z, conifer, options);
  return { ...yard, random, particles, released, animated, cracks, plant };
}
