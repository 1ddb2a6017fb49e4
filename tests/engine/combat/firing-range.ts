import type { Body } from 'cannon-es';
import { Scene, Vector3 } from 'three';
import type { AmmoId } from '../../../src/catalogues/ids';
import { roundSpec } from '../../../src/catalogues/round-spec';
import { PatternTable } from '../../../src/catalogues/skins';
import { tankSpec } from '../../../src/catalogues/tank-spec';
import { combatState } from '../../../src/engine/combat/damage/tank-combat';
import { resolveTankHit } from '../../../src/engine/combat/damage/tank-hit-model';
import { tankMeshContact } from '../../../src/engine/combat/damage/tank-mesh-contact';
import { launchFromMuzzle } from '../../../src/engine/combat/gun/muzzle-launch';
import { createSurfaceCombat } from '../../../src/engine/combat/surface-combat';
import { TerrainPhysics } from '../../../src/engine/combat/tank/terrain-physics';
import type { BattleContext, EnemyTankEntity } from '../../../src/engine/contracts/battle-context';
import type { ViewState } from '../../../src/engine/contracts/control-state';
import type { ShotEffects, WorldEffects } from '../../../src/engine/contracts/effects';
import type { GameEntity, Updatable } from '../../../src/engine/contracts/game-entity';
import type { Sounds } from '../../../src/engine/contracts/sounds';
import type { StructureContext } from '../../../src/engine/contracts/structure-context';
import type { CombatTank } from '../../../src/engine/contracts/tank-hit';
import { blowUpTank } from '../../../src/engine/runtime/run/tank-wreck';
import { createPlayer } from '../../../src/engine/runtime/state/player-record';
import { Scoreboard } from '../../../src/engine/runtime/state/scoreboard';
import { SurfaceRegistry } from '../../../src/engine/runtime/state/surface-registry';
import { ballisticElevation } from '../../../src/math/ballistics';
import { GameplayRandom, type GameRandom } from '../../../src/math/random-streams';
import type { Point3 } from '../../../src/math/vectors';
import { createMeshKit } from '../../../src/models/kit/mesh-kit';
import { RoundModels } from '../../../src/models/rounds/round-model';
import { buildProceduralTank } from '../../../src/models/tanks/procedural-tank';
import { TankPaint } from '../../../src/models/tanks/tank-paint';
import type { RuntimeJournal } from '../../../src/store/runtime-journal';
import { FakePage } from '../../play/fake-page';
import { levelTerrain } from '../level-terrain';

const kit = createMeshKit().meshKit;
const paint = new TankPaint(() => undefined);
const models = new RoundModels(() => undefined);
export const makeTank = (model: string) =>
  buildProceduralTank(kit, paint, { hull: 0x4e6b3f, turret: 0x577346, dark: 0x2c3a26 }, model, 'army');

const STEP = 1 / 60;
const GROUND = 5; // m

/** The flat map's own combat on level ground, with the player at the origin looking along +z. */
export function firingRange({ touchMode = false, random = new GameplayRandom(1) as GameRandom, halfZ = 240 } = {}) {
  const scene = new Scene();
  const terrain = levelTerrain({ level: GROUND, halfZ });
  const { heights, segments, half, cell, depthSegments } = terrain;
  const physics = new TerrainPhysics(heights, segments, half, cell, depthSegments, halfZ);
  const registry = new SurfaceRegistry(half, halfZ);
  const messages: string[] = [];
  /** Points. */
  const rewards: number[] = [];
  const blasts: { id?: string; R: number; at: Vector3; time: number }[] = [];
  const deaths: string[] = [];
  const flags = { started: true, paused: false, ended: false, godMode: false };
  const view = { followEnabled: false, following: false } as ViewState;
  const page = new FakePage();
  const nothing = (): void => {};
  /** Where the player sees something, and how far away he hears it, m. */
  const seen: Record<'particles' | 'smoke' | 'flames' | 'sparks' | 'prints' | 'trails' | 'bursts', Vector3[]> = {
    particles: [],
    smoke: [],
    flames: [],
    sparks: [],
    prints: [],
    trails: [],
    bursts: [],
  };
  const heard: Record<'booms' | 'hits' | 'shots', number[]> = { booms: [], hits: [], shots: [] };
  /** Their pitch, Hz. */
  const tones: number[] = [];
  const see =
    (what: keyof typeof seen) =>
    ({ x, y, z }: Point3): void =>
      void seen[what].push(new Vector3(x, y, z));
  const shotEffects: ShotEffects = {
    muzzle: nothing,
    trail: ({ p }) => see('trails')(p),
    open: see('bursts'),
    impact: see('bursts'),
  };
  /** Of the particles. */
  const colours = new Set<number>();
  const shakes: number[] = [];
  /** What the replay will show. */
  const filmed: Vector3[] = [];
  let time = 0;

  const battle = {
    scene,
    physics,
    ground: terrain,
    feed: {
      reward(points, text = '') {
        rewards.push(points);
        messages.push(text);
      },
      message: (text) => void messages.push(text),
      showBigText: nothing,
    },
    effects: {
      spawnParticle(x, y, z, _vx, _vy, _vz, r, g, b) {
        see('particles')({ x, y, z });
        colours.add(Math.round(255 * r) * 0x10000 + Math.round(255 * g) * 0x100 + Math.round(255 * b));
      },
      smokePuff: see('smoke'),
      firePuff: see('flames'),
      sparkBurst: see('sparks'),
      addShake: (amount) => void shakes.push(amount),
      spawnShockRing: nothing,
      stampTrack: (x, z) => see('prints')({ x, y: GROUND, z }),
    } as Partial<WorldEffects> as WorldEffects,
    sound: {
      tone: (from) => void tones.push(from),
      n: nothing,
      att: () => 1,
      hit: (away) => void heard.hits.push(away),
      boom: (away) => void heard.booms.push(away),
      shot: () => void heard.shots.push(0),
    } as Partial<Sounds> as Sounds,
    replay: { active: false, mark: ({ x, y, z }) => void filmed.push(new Vector3(x, y, z)), noteFall: nothing },
    registry,
    playerSpec: tankSpec(),
    score: new Scoreboard(),
    run: flags,
    random,
    journal: {
      record(type, error) {
        throw new Error(type, { cause: error });
      },
    } as Partial<RuntimeJournal> as RuntimeJournal,
    touchMode,
    godMode: () => flags.godMode,
    hostile: () => true,
    protection: { remaining: 0 },
  } as Partial<BattleContext> as BattleContext;
  const combat = createSurfaceCombat(battle, {
    terrain,
    page,
    input: { keys: {} } as never,
    view,
    loadout: { model: 'worker', skin: 'army', roundSkin: 'factory' },
    models,
    shotEffects,
    explosionEffect: (at, R, { id }) => blasts.push({ id, R, at: at.clone(), time }),
    cloneTankPaint: (material) => material,
    currentWorld: () => undefined,
    destroyPlayerTank(reason) {
      deaths.push(reason);
      blowUpTank({ ...battle, physics });
    },
    isActionOn: () => true,
  });
  const rig = makeTank('worker');
  const player = createPlayer({ hull: 100, rig, combat: combatState, damage: combat.playerDamage.damage });
  battle.player = player;
  player.pos.y = GROUND;
  rig.g.position.copy(player.pos);
  scene.add(rig.g);
  combat.playerDamage.watchCrashes(physics.createTank(player.pos));

  /** For buildings and whatever else is made of parts. */
  const structures: StructureContext = {
    scene,
    physics,
    height: terrain.terrainHeight,
    register(entity) {
      registry.entities.push(entity);
      registry.updatables.push(entity as Updatable);
    },
    detach: battle.detach,
    reward: battle.feed.reward,
    message: battle.feed.message,
    explode: battle.explode,
    fire: combat.fireDamage,
  };

  const takePose = (): void => {
    const { position, quaternion } = physics.tank as Body;
    rig.g.quaternion.copy(quaternion);
    rig.g.position.copy(position).add(new Vector3(0, -1.8, 0).applyQuaternion(rig.g.quaternion));
    player.pos.copy(rig.g.position);
  };

  const step = (seconds: number): void => {
    for (let index = Math.round(seconds / STEP); index > 0; index--) {
      time += STEP;
      physics.step(STEP);
      combat.playerDamage.applyCrashes();
      takePose();
      combat.chainImpacts.update(STEP);
      registry.updateAll(STEP);
      registry.prune();
      combat.projectiles.updateProjectiles(STEP);
      combat.debrisPool.update(STEP);
    }
  };

  return {
    battle,
    combat,
    models,
    shotEffects,
    player,
    physics,
    registry,
    terrain,
    view,
    page,
    flags,
    messages,
    rewards,
    blasts,
    seen,
    colours,
    heard,
    tones,
    shakes,
    filmed,
    deaths,
    structures,
    step,
    get time() {
      return time;
    },
    add(entity: Partial<GameEntity> & { pos: Vector3 }): GameEntity {
      const full = { alive: true, radius: 3, hitR: 3, kind: 'thing', ...entity } as GameEntity;
      registry.entities.push(full);
      return full;
    },
    /** A tank that stands still and takes what comes. */
    enemy(x: number, z: number, { model = 'worker', yaw = 0, hp = 1000 } = {}): EnemyTankEntity {
      const t = makeTank(model);
      const pos = new Vector3(x, GROUND, z);
      t.g.position.copy(pos);
      t.g.rotation.y = yaw;
      scene.add(t.g);
      const body = physics.kinematicBox({ x, y: GROUND + 1.8, z }, { x: 3.9, y: 1.3, z: 6.1 });
      body.quaternion.setFromEuler(0, yaw, 0);
      const enemy: EnemyTankEntity & CombatTank = {
        alive: true,
        kind: 'enemy',
        pos,
        radius: 6,
        hitR: 4.4,
        contactRadius: 10,
        hp,
        supp: 0,
        acq: 0,
        t,
        body,
        arc: { pattern: PatternTable.zebra },
        segmentContact: (a: Vector3, b: Vector3) => tankMeshContact(enemy, a, b),
        damage(amount: number, hit = {}) {
          const result = resolveTankHit(enemy, { ...hit, damage: amount });
          enemy.hp -= result.damage;
          result.destroyed = enemy.hp <= 0;
          if (result.destroyed && enemy.alive) enemy.destroy();
          return result;
        },
        destroy() {
          enemy.alive = false;
          physics.remove(body);
          scene.remove(t.g);
          battle.explode(pos, 20, 55, 1.1);
        },
      };
      body.gameEntity = enemy;
      registry.entities.push(enemy);
      registry.enemyTanks.push(enemy);
      return enemy;
    },
    /** Fires so that the round comes down at a point, or along a given elevation. */
    fire(ammo: AmmoId, target: Vector3, { elevation, power = 0.75 }: { elevation?: number; power?: number } = {}) {
      const round = roundSpec(ammo, 'worker', power);
      const muzzle = rig.muzzleTip.getWorldPosition(new Vector3());
      const away = target.clone().sub(muzzle);
      const found = elevation ?? ballisticElevation(Math.hypot(away.x, away.z), away.y, round.velocity);
      if (found === undefined) throw new Error(`${ammo} does not reach ${target.toArray()}`);
      const yaw = Math.atan2(target.x, target.z);
      const { origin, direction } = launchFromMuzzle(rig, { yaw, elevation: found, recoil: 0, round });
      const shots = Array.from({ length: round.pellets }, (_, pellet) => {
        const along = direction.clone();
        if (pellet > 0) along.x += round.spread * (pellet / 3.5 - 1);
        return combat.projectiles.spawnProjectile({
          position: origin,
          velocity: along.normalize().multiplyScalar(round.velocity),
          owner: 'p',
          damage: round.damage,
          radius: round.radius,
          model: models.buildRoundModel(ammo, 'factory'),
          ammo: round,
        });
      });
      return shots[0];
    },
  };
}
