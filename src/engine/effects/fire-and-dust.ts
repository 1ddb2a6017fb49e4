import type { Vector3 } from 'three';
import { GameplayRandom } from '../../math/random-streams';
import type { Point3 } from '../../math/vectors';
import type { BlastAmmo } from '../contracts/structure-context';
import { type BlastParticles, createBlastParticles, GROUND_REACH } from './blast-particles';
import { muzzleBlast } from './muzzle-blast';
import { Plumes, type PlumesParts } from './plumes';
import { SurfaceEffects, type SurfaceEffectsParts } from './surface-effects';

type FireAndDustParts = PlumesParts & Partial<Pick<SurfaceEffectsParts, 'view' | 'marks'>>;

const NO_ROUND: BlastAmmo = {};

/** The flat map's fire, smoke, dust, chips and spray, put together for a further world, with a random stream of their own. */
export class FireAndDust {
  /** Fireballs, flames, crumbling masonry and heavy landings. */
  readonly plumes: Plumes;
  /** Puffs, sparks and shock rings; also what set pieces take as their context's `effects`. */
  readonly effects: SurfaceEffects;
  private readonly random = new GameplayRandom(1);
  private readonly blastParticles: BlastParticles;

  constructor(private readonly parts: FireAndDustParts) {
    const { scene, ground, marks, view = { shake: 0 } } = parts;
    this.plumes = new Plumes(parts);
    this.effects = new SurfaceEffects({ scene, ground, marks, view, random: this.random, plumes: this.plumes });
    this.blastParticles = createBlastParticles(this.effects.emitter, this.random);
  }

  /** All that is seen of an explosion of that radius in m: over water it is spray. */
  blast(position: Point3, radius: number, ammo = NO_ROUND): void {
    const isNearGround = this.parts.ground.altitude(position) < GROUND_REACH;
    this.blastParticles(position, radius, ammo, isNearGround);
    if (isNearGround) this.effects.addScorch(position, 0.55 * radius);
    this.plumes.blast(position, radius);
    this.effects.spawnShockRing(position, 2.1 * radius, 0.5);
  }

  /** A tank's gun goes off along a unit direction. */
  muzzle(mouth: Vector3, direction: Vector3): void {
    muzzleBlast(this.effects.emitter, this.random, mouth, direction);
    this.plumes.muzzle(mouth, direction);
  }

  /** One fixed step. */
  update(dt: number): void {
    this.effects.update(dt);
    this.effects.updateRings(dt);
  }
}
