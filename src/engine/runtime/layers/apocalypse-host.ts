import { Vector3 } from 'three';
import { fractureActorMesh } from '../../combat/debris/actor-fracture';
import type { ParticleOptions } from '../../contracts/effects';
import type { GameEntity } from '../../contracts/game-entity';
import type { HeightAt } from '../../contracts/ground-queries';
import type { WorldSupplies } from '../../contracts/world-supplies';
import type { Apocalypse, ApocalypseContext } from '../../contracts/worlds/apocalypse';
import type { FlatGame } from '../start/flat-game';
import { sculptVolcano } from './volcano-terrain';
import type { WorldLoaders } from './world-loaders';

const SUMMIT = 'bigdish';
const GRAVITY = 9.81;
const FIREBALL = { speed: 55, damage: 24, radius: 10, size: 0.9 };

const ash: ParticleOptions = { gr: 2.8, grow: 2, add: false };
const glow: ParticleOptions = { gr: 9, grow: 0.2 };
const velocity = new Vector3();

/** Brings the apocalypse to the flat map, once; after a failed load the next return tries again. */
export class SurfaceApocalypseHost {
  current?: Apocalypse;
  private isRequested = false;

  constructor(
    private readonly game: Pick<
      FlatGame,
      | 'battle'
      | 'combat'
      | 'contexts'
      | 'drawer'
      | 'effects'
      | 'journal'
      | 'microdetails'
      | 'places'
      | 'player'
      | 'plumes'
      | 'random'
      | 'registry'
      | 'session'
      | 'sound'
      | 'terrain'
      | 'view'
    >,
    private readonly supplies: WorldSupplies,
    private readonly fetch: WorldLoaders['apocalypse'],
  ) {}

  async load(): Promise<void> {
    if (this.isRequested) return;
    this.isRequested = true;
    const { places, journal } = this.game;
    try {
      const summit = places.site(SUMMIT);
      if (!summit) throw new Error('Radio telescope summit not found');
      const dish = places.landmarks.find(({ kind }) => kind === 'big-radar');
      this.current = await this.fetch(this.context(), { summit, dish });
    } catch (error) {
      this.isRequested = false;
      journal.record('apocalypse-load-error', error);
    }
  }

  state(): object {
    return this.current?.state() ?? { started: this.isRequested };
  }

  private context(): ApocalypseContext {
    const { session, battle, terrain, combat, player, effects, sound, registry, drawer, places } = this.game;
    const height: HeightAt = (x, z) => terrain.terrainHeight(x, z);
    return {
      ...this.game.contexts.structure(),
      supplies: this.supplies,
      plumes: this.game.plumes,
      seed: session.seed,
      sculptVolcano: (plan) => sculptVolcano(this.game, plan),
      fractureActor: (actor, options) =>
        fractureActorMesh(actor, {
          ...options,
          scene: battle.scene,
          ground: height,
          add: (...piece) => combat.debrisPool.add(...piece),
        }),
      markReplay: (place, mark) => battle.replay.mark(place, mark),
      warmup: (samples) => drawer.warmupWithNextFrame(samples),
      height,
      targets: () => registry.entities,
      player: () => player.pos,
      shake: (amount) => effects.addShake(amount),
      damagePlayer: (amount, reason) => void player.damage(amount, reason),
      roar() {
        sound.n(1.5, 130, 35, 0.32, 'lowpass');
        sound.tone(85, 26, 1.8, 0.25, 'sawtooth');
      },
      fireball: (from, to, shooter) => this.throwFireball(from, to, shooter),
      erupt: (point) => this.erupt(point),
      // Only while he stands there does the minimap lead to the summit.
      beaten() {
        if (places.focusedSiteId === SUMMIT) places.focusedSiteId = undefined;
      },
    };
  }

  /** In a high arc that ends at the target. */
  private throwFireball(from: Vector3, to: Vector3, shooter: GameEntity): void {
    const { speed, damage, radius, size } = FIREBALL;
    const seconds = Math.max(0.6, Math.hypot(to.x - from.x, to.z - from.z) / speed);
    velocity.subVectors(to, from).divideScalar(seconds);
    velocity.y += (GRAVITY * seconds) / 2;
    const shot = this.game.battle.spawnSimpleShot(from, velocity, 'e', damage, radius, size, shooter);
    if (shot) shot.burns = true;
  }

  private erupt({ x, y, z }: Vector3): void {
    const { effects, random } = this.game;
    for (let count = 5; count > 0; count--) {
      const [vx, vy, vz] = [random.range(-9, 9), random.range(16, 35), random.range(-9, 9)];
      const [size, life] = [random.range(3, 6), random.range(3, 5)];
      effects.spawnParticle(x, y, z, vx, vy, vz, 0.36, 0.29, 0.28, 0.7, size, life, ash);
    }
    const [vx, vy, vz] = [random.range(-8, 8), random.range(18, 38), random.range(-8, 8)];
    effects.spawnParticle(x, y, z, vx, vy, vz, 1, 0.3, 0.05, 1, 2.5, 2.5, glow);
  }
}
