import { type Object3D, Vector3 } from 'three';
import type { RuntimeJournal } from '../../../store/runtime-journal';
import type { BattleContext } from '../../contracts/battle-context';
import type { ParticleOptions } from '../../contracts/effects';
import type { GameEntity } from '../../contracts/game-entity';
import type { WorldSupplies } from '../../contracts/world-supplies';
import type { Apocalypse, ApocalypseContext } from '../../contracts/worlds/apocalypse';
import type { WorldPlaces } from '../../flat-world/sites/world-places';
import type { StructureContexts } from '../state/structure-contexts';
import { sculptVolcano, type VolcanoGround } from './volcano-terrain';
import type { WorldLoaders } from './world-loaders';

export interface SurfaceApocalypseParts {
  battle: BattleContext;
  contexts: StructureContexts;
  places: WorldPlaces;
  ground: VolcanoGround;
  journal: RuntimeJournal;
  load: WorldLoaders['apocalypse'];
  supplies: WorldSupplies;
  plumes: ApocalypseContext['plumes'];
  seed: number;
  fractureActor(actor: Object3D, options?: object): object;
  warmup: ApocalypseContext['warmup'];
}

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

  constructor(private readonly parts: SurfaceApocalypseParts) {}

  async load(): Promise<void> {
    if (this.isRequested) return;
    this.isRequested = true;
    const { places, journal, load } = this.parts;
    try {
      const summit = places.site(SUMMIT);
      if (!summit) throw new Error('Radio telescope summit not found');
      const dish = places.landmarks.find(({ kind }) => kind === 'big-radar');
      this.current = await load(this.context(), { summit, dish });
    } catch (error) {
      this.isRequested = false;
      journal.record('apocalypse-load-error', error);
    }
  }

  state(): object {
    return this.current?.state() ?? { started: this.isRequested };
  }

  private context(): ApocalypseContext {
    const { battle, contexts, ground, supplies, plumes, seed, fractureActor, warmup } = this.parts;
    const { player, effects, sound } = battle;
    return {
      ...contexts.structure(),
      supplies,
      plumes,
      seed,
      sculptVolcano: (plan) => sculptVolcano(ground, plan),
      fractureActor,
      warmup,
      height: (x, z) => ground.terrain.terrainHeight(x, z),
      targets: () => battle.registry.entities,
      player: () => player.pos,
      shake: (amount) => effects.addShake(amount),
      damagePlayer: (amount, reason) => void player.damage(amount, reason),
      roar() {
        sound.n(1.5, 130, 35, 0.32, 'lowpass');
        sound.tone(85, 26, 1.8, 0.25, 'sawtooth');
      },
      fireball: (from, to, shooter) => this.throwFireball(from, to, shooter),
      erupt: (point) => this.erupt(point),
    };
  }

  /** In a high arc that ends at the target. */
  private throwFireball(from: Vector3, to: Vector3, shooter: GameEntity): void {
    const { speed, damage, radius, size } = FIREBALL;
    const seconds = Math.max(0.6, Math.hypot(to.x - from.x, to.z - from.z) / speed);
    velocity.subVectors(to, from).divideScalar(seconds);
    velocity.y += (GRAVITY * seconds) / 2;
    const shot = this.parts.battle.spawnSimpleShot(from, velocity, 'e', damage, radius, size, shooter);
    if (shot) shot.burns = true;
  }

  private erupt({ x, y, z }: Vector3): void {
    const { effects, random } = this.parts.battle;
    for (let count = 5; count > 0; count--) {
      const [vx, vy, vz] = [random.range(-9, 9), random.range(16, 35), random.range(-9, 9)];
      const [size, life] = [random.range(3, 6), random.range(3, 5)];
      effects.spawnParticle(x, y, z, vx, vy, vz, 0.36, 0.29, 0.28, 0.7, size, life, ash);
    }
    const [vx, vy, vz] = [random.range(-8, 8), random.range(18, 38), random.range(-8, 8)];
    effects.spawnParticle(x, y, z, vx, vy, vz, 1, 0.3, 0.05, 1, 2.5, 2.5, glow);
  }
}
