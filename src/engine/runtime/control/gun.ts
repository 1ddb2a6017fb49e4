import { Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { type RoundSpec, roundSpec } from '../../../catalogues/round-spec';
import type { GameRandom } from '../../../math/random-streams';
import type { RoundModels } from '../../../models/round-model';
import { poseRoundModel } from '../../../models/round-model';
import { CLUSTER_CHARGES } from '../../combat/rounds/cluster';
import { launchFromMuzzle } from '../../combat/rounds/muzzle-launch';
import type { Projectiles } from '../../combat/rounds/projectiles';
import type { ShotOrbit } from '../../combat/rounds/shot-orbit';
import type { ViewState } from '../../contracts/control-state';
import type { ParticleOptions, ShotEffects, WorldEffects } from '../../contracts/effects';
import type { EngineHost } from '../../contracts/engine-host';
import type { BodyKit } from '../../contracts/physics-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Feed, RunFlags, RunScore } from '../../contracts/run-state';
import type { Sounds } from '../../contracts/sounds';
import type { ShotLaunch } from '../../contracts/sub-world';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { WorldLayers } from '../layers/world-layers';
import type { SurfaceStage } from '../start/surface-stage';
import type { Loadout } from '../state/loadout';
import type { PlayerAim } from './player-aim';

export interface GunParts {
  host: Pick<EngineHost, 'now'>;
  player: PlayerRecord;
  loadout: Loadout;
  view: ViewState;
  run: RunFlags;
  score: RunScore;
  feed: Feed;
  sound: Sounds;
  random: GameRandom;
  layers: WorldLayers;
  aim: PlayerAim;
  physics: BodyKit & TankPhysics;
  rounds: Projectiles;
  models: RoundModels;
  shotEffects: ShotEffects;
  effects: WorldEffects;
  flashLight: SurfaceStage['flashLight'];
  orbit: ShotOrbit;
  protection: { clear(): void };
  tracks: { interrupt(): void };
  /** The yard counts shots in tasks mode. */
  countShot?(): void;
  replaying(): boolean;
}

const HEAVY_ROUND = 'he';

const spark: ParticleOptions = { dg: 3.4 };
const puff: ParticleOptions = { dg: 1, grow: 2.4, add: false };
const cloud: ParticleOptions = { gr: -0.4, dg: 0.45, grow: 3.2, add: false, fd: 1.8, wd: 1 };

const tankMotion = new Vector3();
const muzzle = new Vec3();
const muzzleVelocity = new Vec3();
const direction = new Vector3();
const velocity = new Vector3();

/** The player's gun: what leaves the muzzle, and everything that a shot does to the tank and the eye. */
export class Gun {
  constructor(private readonly parts: GunParts) {}

  /** The next shot as it would leave the muzzle, with the tank's own motion in it. */
  launch(heavy = false): ShotLaunch {
    const { player, loadout, layers, physics, aim } = this.parts;
    const world = layers.spherical;
    if (world?.launch) return world.launch(heavy);
    const round = roundSpec(heavy ? HEAVY_ROUND : loadout.ammo, loadout.model, player.power, loadout.skin);
    const shot = this.fromMuzzle(round, () => aim.muzzleDirection(direction));
    const { tank } = layers.current?.physics ?? physics;
    if (tank) {
      const { x, y, z } = shot.origin;
      shot.velocity.add(tankMotion.copy(tank.getVelocityAtWorldPoint(muzzle.set(x, y, z), muzzleVelocity)));
    }
    return shot;
  }

  /** Where the laser's beam begins. */
  laserLaunch(): ShotLaunch {
    const { player, loadout, layers } = this.parts;
    const world = layers.spherical;
    if (world?.launch) return world.launch(false);
    return this.fromMuzzle(roundSpec(loadout.ammo, loadout.model, player.power, loadout.skin));
  }

  /** On a further world: whatever that world answers. */
  fire(heavy: boolean): unknown {
    const { player, run, layers, protection, tracks, shotEffects, replaying } = this.parts;
    if (run.paused || !run.started || !player.alive || replaying() || layers.active === 'loading') return undefined;
    const world = layers.current;
    if (world) return world.fire(heavy);
    if ((heavy ? player.heavy : player.reload) > 0) return undefined;
    protection.clear();
    tracks.interrupt();
    const shot = this.launch(heavy);
    shotEffects.muzzle(shot.origin, shot.direction, shot.round);
    const refusal = this.refusalOf(shot.round);
    if (refusal) this.parts.feed.message(refusal);
    else this.release(shot, heavy);
    return undefined;
  }

  private fromMuzzle(round: RoundSpec, towards?: () => Vector3): ShotLaunch {
    const { player } = this.parts;
    const yaw = player.yaw + player.ty;
    return launchFromMuzzle(player.t, { yaw, elevation: player.elev, recoil: player.rec, round, direction: towards });
  }

  private refusalOf({ pellets, cluster, kinetic }: RoundSpec): string | undefined {
    const { rounds, physics } = this.parts;
    const charges = rounds.chargesInFlight() + pellets * (cluster ? CLUSTER_CHARGES : 1);
    if (charges > rounds.chargeBudget) return 'ДАЙ ЗАРЯДАМ ПРИЗЕМЛИТЬСЯ';
    if (kinetic && physics.kinetics.size >= rounds.kineticRoundLimit) return 'ДАЙ ГРУШАМ ПРИЗЕМЛИТЬСЯ';
    return undefined;
  }

  private release(shot: ShotLaunch, heavy: boolean): void {
    const { host, player, view, score, countShot } = this.parts;
    score.stats.shots++;
    countShot?.();
    view.aimWindowEnd = host.now() + 1300;
    view.aimDirty = true;
    player.settle = Math.min(player.settle, 0.26);
    const reload = shot.round.reload * (player.rapidT > 0 ? 0.55 : 1);
    if (heavy) player.heavy = player.heavyMax = reload;
    else player.reload = player.reloadMax = reload;
    this.spawnRounds(shot);
    this.kickBack(shot, heavy);
    this.flash(shot, heavy);
  }

  private spawnRounds({ round, direction: barrel, origin, velocity: launched }: ShotLaunch): void {
    const { player, loadout, view, rounds, models, orbit, random } = this.parts;
    const boost = player.doubleT > 0 ? 2 : 1;
    tankMotion.copy(launched).addScaledVector(barrel, -round.velocity);
    const stray = (): number => random.range(-round.spread, round.spread);
    for (let pellet = 0; pellet < round.pellets; pellet++) {
      direction.copy(barrel);
      if (pellet > 0) {
        direction.x += stray();
        direction.y += stray();
        direction.z += stray();
        direction.normalize();
      }
      velocity.copy(direction).multiplyScalar(round.velocity).add(tankMotion);
      const model = models.buildRoundModel(round.id, loadout.roundSkin);
      const { damage, radius } = round;
      const record = rounds.spawnProjectile({
        position: origin,
        velocity,
        owner: 'p',
        damage: damage * boost,
        radius,
        model,
        ammo: round,
      });
      if (!record) continue;
      record.boost = boost;
      poseRoundModel(model, record.p, record.v, 0);
      if (pellet > 0) continue;
      view.followedShell = record;
      view.impactFollow = undefined;
      orbit.beginFlight();
    }
  }

  private kickBack({ round, direction: barrel, origin }: ShotLaunch, heavy: boolean): void {
    const { player, physics, effects, sound } = this.parts;
    const weight = heavy ? 14 : round.kinetic ? (round.mass ?? 0) : 6;
    if (physics.tank) {
      physics.impulse(physics.tank, origin, velocity.copy(barrel).multiplyScalar(-round.velocity * weight));
    }
    player.rec = 1;
    effects.addShake(heavy ? 0.75 : 0.4);
    sound.shot();
    if (heavy) sound.tone(70, 30, 0.6, 0.5, 'sine');
  }

  private flash({ direction: { x, y, z }, origin }: ShotLaunch, heavy: boolean): void {
    const { effects, random, flashLight } = this.parts;
    const any = (reach: number): number => random.range(-reach, reach);
    for (let count = 26; count > 0; count--) {
      const speed = random.range(6, 34);
      const [vx, vy, vz] = [x * speed + any(5), y * speed + random.range(-2, 4), z * speed + any(5)];
      const [green, blue, size] = [random.range(0.6, 0.9), random.range(0.2, 0.4), random.range(0.8, 2)];
      const life = random.range(0.12, 0.4);
      effects.spawnParticle(origin.x, origin.y, origin.z, vx, vy, vz, 1, green, blue, 1, size, life, spark);
    }
    for (let count = 10; count > 0; count--) {
      const [vx, vy, vz] = [x * random.range(2, 9) + any(3), random.range(0, 3), z * random.range(2, 9) + any(3)];
      const [size, life] = [random.range(1.5, 3), random.range(0.6, 1.4)];
      effects.spawnParticle(origin.x, origin.y, origin.z, vx, vy, vz, 0.6, 0.58, 0.55, 0.4, size, life, puff);
    }
    for (let count = 8; count > 0; count--) {
      const [px, py, pz] = [origin.x + any(1), origin.y + random.range(-0.4, 0.7), origin.z + any(1)];
      const [vx, vz] = [x * random.range(1, 7) + any(1.6), z * random.range(1, 7) + any(1.6)];
      const [vy, size, life] = [random.range(0.3, 1.7), random.range(1.7, 3.4), random.range(2.6, 5.5)];
      effects.spawnParticle(px, py, pz, vx, vy, vz, 0.5, 0.48, 0.44, 0.34, size, life, cloud);
    }
    effects.spawnShockRing(origin, heavy ? 9 : 6, 0.25, 0xffe0a0);
    flashLight.position.copy(origin);
    flashLight.intensity = heavy ? 26 : 16;
    flashLight.distance = 90;
  }
}
