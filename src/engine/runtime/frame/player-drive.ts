import type { GameRandom } from '../../../math/random-streams';
import type { Point3 } from '../../../math/vectors';
import { aimTurret } from '../../../models/tanks/aim-turret';
import { combatFactors } from '../../combat/damage/tank-combat';
import type { ExposureReading, GroundExposure } from '../../combat/tank/ground-exposure';
import { takePose } from '../../combat/tank/tank-pose';
import {
  countDownReload,
  easeRecoil,
  showTornBelts,
  steadyAim,
  TrackPrints,
  turnWheels,
} from '../../combat/tank/tank-upkeep';
import type { DriveControls, InputState, ViewState } from '../../contracts/control-state';
import type { ParticleOptions, WorldEffects } from '../../contracts/effects';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { HeightAt, SurfaceConditions } from '../../contracts/ground-queries';
import type { SoilState } from '../../contracts/korvant-game';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Sounds } from '../../contracts/sounds';
import type { AirliftControl } from '../../contracts/sub-world';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { RunningGear } from '../../contracts/world-context';
import { readDrive, shiftHeld } from '../control/input-state';
import type { Loadout } from '../state/loadout';
import { bubbleUp, throwUpGround } from './track-spray';

/** The flat map's physics with the player's tank in it. */
interface SurfaceTankPhysics extends TankPhysics, RunningGear {
  /** 0..1 of the track at −x and of the one at +x. */
  trackHealth?: readonly [number, number];
  drive(throttle: number, steer: number, brake?: boolean, soil?: Partial<ExposureReading>, dt?: number): void;
  /** Lifts a tank that is stuck with its belly in the ground. */
  groundAssist(heightAt: HeightAt, throttle: number, stalled?: number): void;
  step(dt: number): void;
}

interface PlayerDriveParts {
  player: PlayerRecord;
  loadout: Loadout;
  input: InputState;
  view: ViewState;
  physics: SurfaceTankPhysics;
  terrain: FlatTerrain;
  exposure: GroundExposure;
  /** Written anew on every step. */
  soil: SoilState;
  tracks: { state(): { left: number; right: number } };
  repair: { stepFieldRepair(dt: number, physics: SurfaceTankPhysics, water?: number): boolean };
  modules: { emitModuleSmoke(tank: PlayerRecord, dt: number): void };
  /** Crashes noted while the physics stepped. */
  crashes: { applyCrashes(): void };
  crusher: { update(dt: number, throttle: number): void };
  effects: WorldEffects;
  random: GameRandom;
  sound: Sounds;
  /** The helicopter that carries the tank, or did. */
  airlift(): (AirliftControl & { update(dt: number): void }) | undefined;
  godMode(): boolean;
  isOffMap(position: Point3): boolean;
  recover(): boolean;
}

/** A tank this far below a bridge drives on the ground under it, m. */
const UNDER_DECK = 1.5;
/** Ground below this height takes deep prints, m. */
const WET_GROUND = 1.3;
const EXHAUST_HEIGHT = 2.4; // m

const exhaust: ParticleOptions = { gr: -0.7, grow: 2.4, add: false };

const command: DriveControls = { throttle: 0, steer: 0, brake: false };
const factors = { drive: 1, turn: 1, turret: 1, reload: 1 };

/** One step of the player's tank on the flat map, with the physics step in its middle. */
export class PlayerDrive {
  private readonly trackHealth: [number, number] = [1, 1];
  private readonly prints = new TrackPrints((x, z, yaw) => {
    const { player, terrain, effects } = this.parts;
    effects.stampTrack(x, z, yaw, terrain.terrainHeight(player.pos.x, player.pos.z) < WET_GROUND);
  });

  constructor(private readonly parts: PlayerDriveParts) {}

  update(dt: number): void {
    const { player, physics, sound } = this.parts;
    if (player.alive) this.driveOn(dt);
    // The wreck, the debris and everything else go on falling.
    else physics.step(dt);
    sound.drone(player.sp, player.alive);
  }

  private driveOn(dt: number): void {
    const { parts } = this;
    const { player, physics, terrain, input, view } = parts;
    const { throttle } = readDrive(input, command);
    const { x, y, z } = player.pos;
    const deck = terrain.heightWithDeck(x, z);
    // On a bridge the tank is dry, however deep the river under it.
    const surface = y > deck - UNDER_DECK ? terrain.surfaceAt(x, z, deck) : terrain.surfaceAt(x, z);
    const { spec } = parts.loadout;
    const reading = parts.exposure.update(dt, surface, Math.abs(player.sp), throttle, spec.mud);
    const soil = Object.assign(parts.soil, reading);
    soil.kind = surface.kind;
    soil.name = surface.name;
    soil.depth = surface.depth;
    combatFactors(player, factors);
    parts.modules.emitModuleSmoke(player, dt);
    this.readTracks();
    parts.repair.stepFieldRepair(dt, physics, surface.depth);

    this.steer(dt);
    physics.step(dt);
    parts.crashes.applyCrashes();
    parts.crusher.update(dt, throttle);

    if (physics.tank) takePose(player, physics.tank);
    if (reading.damage && !physics.recoveryActive && !parts.airlift()?.active) {
      player.damage(reading.damage, 'ЗАТОПЛЕНИЕ');
    }
    if (!parts.godMode() && parts.isOffMap(player.pos)) parts.recover();
    aimTurret(player.t, player.yaw + player.ty, player.elev);
    turnWheels(player, dt);
    this.prints.update(player, dt);
    steadyAim(player, dt);
    easeRecoil(player, dt);
    this.emitExhaust(surface);
    view.optics = shiftHeld(input);
    this.countDown(dt);
  }

  private readTracks(): void {
    const { player, physics, tracks } = this.parts;
    const { left, right } = tracks.state();
    this.trackHealth[0] = left;
    this.trackHealth[1] = right;
    physics.trackHealth = this.trackHealth;
    showTornBelts(player.t, this.trackHealth);
  }

  private steer(dt: number): void {
    const { physics, soil, loadout } = this.parts;
    const airlift = this.parts.airlift();
    if (airlift?.active) {
      airlift.update(dt);
      return;
    }
    const throttle = command.throttle * factors.drive;
    physics.drive(throttle, command.steer * loadout.spec.turn * factors.turn, command.brake, soil, dt);
    physics.groundAssist(this.heightAt, throttle, soil.stalled);
    airlift?.update(dt);
  }

  private readonly heightAt: HeightAt = (x, z) => this.parts.terrain.terrainHeight(x, z);

  private emitExhaust(surface: SurfaceConditions): void {
    const { player, terrain, effects, random } = this.parts;
    const { pos, yaw, sp } = player;
    const level = terrain.terrainHeight(pos.x, pos.z) + surface.depth;
    if (Math.abs(sp) > 3 && random.next() < 0.6) throwUpGround(effects, random, pos, yaw, surface, level);
    if (random.next() >= 0.25) return;
    const y = pos.y + EXHAUST_HEIGHT;
    if (y < level) {
      bubbleUp(effects, random, pos, level);
      return;
    }
    const [vx, vy, vz] = [random.range(-0.3, 0.3), random.range(0.5, 1.6), random.range(-0.3, 0.3)];
    const x = pos.x - 3.2 * Math.sin(yaw);
    const z = pos.z - 3.2 * Math.cos(yaw);
    const size = random.range(0.5, 1.1);
    const life = random.range(0.6, 1.3);
    effects.spawnParticle(x, y, z, vx, vy, vz, 0.3, 0.3, 0.3, 0.22, size, life, exhaust);
  }

  private countDown(dt: number): void {
    const { player } = this.parts;
    countDownReload(player, dt / factors.reload);
    player.rapidT = Math.max(0, player.rapidT - dt);
    player.shieldT = Math.max(0, player.shieldT - dt);
    player.doubleT = Math.max(0, player.doubleT - dt);
  }
}
