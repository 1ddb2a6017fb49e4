import type { GameRandom } from '../../../math/random-streams';
import { angleDifference, clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { aimTurret } from '../../../models/tanks/aim-turret';
import { combatFactors } from '../../combat/damage/tank-combat';
import type { ExposureReading, GroundExposure } from '../../combat/tank/ground-exposure';
import type { InputState, ViewState } from '../../contracts/control-state';
import type { ParticleOptions, WorldEffects } from '../../contracts/effects';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { HeightAt, SurfaceConditions } from '../../contracts/ground-queries';
import type { SoilState } from '../../contracts/korvant-game';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Sounds } from '../../contracts/sounds';
import type { AirliftControl } from '../../contracts/sub-world';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { RunningGear } from '../../contracts/world-context';
import { type DriveInput, readDrive, shiftHeld } from '../control/input-state';
import type { Loadout } from '../state/loadout';
import { takePose } from './tank-pose';
import { bubbleUp, throwUpGround } from './track-spray';

/** The flat map's physics with the player's tank in it. */
export interface SurfaceTankPhysics extends TankPhysics, RunningGear {
  /** 0..1 of the track at −x and of the one at +x. */
  trackHealth?: readonly [number, number];
  drive(throttle: number, steer: number, brake?: boolean, soil?: Partial<ExposureReading>, dt?: number): void;
  /** Lifts a tank that is stuck with its belly in the ground. */
  groundAssist(heightAt: HeightAt, throttle: number, stalled?: number): void;
  step(dt: number): void;
}

export interface PlayerDriveParts {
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

const BELT_HEIGHT = 1.5;
const TORN_BELT_HEIGHT = 0.65;
/** A tank this far below a bridge drives on the ground under it, m. */
const UNDER_DECK = 1.5;
/** Metres between two prints of the tracks. */
const PRINT_GAP = 0.95;
const EXHAUST_HEIGHT = 2.4; // m

const exhaust: ParticleOptions = { gr: -0.7, grow: 2.4, add: false };

const command: DriveInput = { throttle: 0, steer: 0, brake: false };
const factors = { drive: 1, turn: 1, turret: 1, reload: 1 };

/** One step of the player's tank on the flat map, with the physics step in its middle. */
export class PlayerDrive {
  private readonly trackHealth: [number, number] = [1, 1];
  private sincePrint = 0;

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
    this.turnWheels(dt);
    this.leavePrints(dt);
    this.steadyAim(dt);
    this.breatheOut(surface);
    view.optics = shiftHeld(input);
    this.countDown(dt);
  }

  /** A torn track lies flat on the wheels. */
  private readTracks(): void {
    const { player, physics, tracks } = this.parts;
    const { left, right } = tracks.state();
    this.trackHealth[0] = left;
    this.trackHealth[1] = right;
    physics.trackHealth = this.trackHealth;
    for (const [side, { belt, baseHeight = BELT_HEIGHT }] of player.t.trackBelts.entries()) {
      belt.scale.y = baseHeight * (this.trackHealth[side] === 0 ? TORN_BELT_HEIGHT / BELT_HEIGHT : 1);
    }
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

  private turnWheels(dt: number): void {
    const { player } = this.parts;
    player.wheelPhase += player.sp * dt * 0.78;
    const play = 0.045 + 0.035 * clamp(Math.abs(player.sp) / 12, 0, 1);
    const { wheels } = player.t;
    for (let index = 0; index < wheels.length; index++) {
      const wheel = wheels[index] as (typeof wheels)[number];
      wheel.rotation.x = player.wheelPhase;
      wheel.position.y = (wheel.userData.restY ?? 0.8) + Math.sin(player.wheelPhase + 1.83 * index) * play;
    }
  }

  private leavePrints(dt: number): void {
    const { player, terrain, effects } = this.parts;
    const { pos, yaw } = player;
    this.sincePrint += Math.abs(player.sp) * dt;
    if (Math.abs(player.sp) <= 2.2 || this.sincePrint <= PRINT_GAP) return;
    this.sincePrint = 0;
    const x = pos.x - 2.8 * Math.sin(yaw);
    const z = pos.z - 2.8 * Math.cos(yaw);
    const isWet = terrain.terrainHeight(pos.x, pos.z) < 1.3;
    for (const side of [-2.12, 2.12]) {
      effects.stampTrack(x + side * Math.cos(yaw), z - side * Math.sin(yaw), yaw, isWet);
    }
  }

  private steadyAim(dt: number): void {
    const { player } = this.parts;
    const turning = Math.abs(angleDifference(player.ty, player.previousTurretYaw)) / Math.max(dt, 0.001);
    player.previousTurretYaw = player.ty;
    const unrest = clamp(Math.abs(player.sp) / 5.5 + turning / 1.6, 0, 1.6);
    player.settle = clamp(player.settle + (unrest > 0.12 ? -2.4 * unrest : 0.9) * dt, 0, 1);
    player.rec = Math.max(0, player.rec - 3.5 * dt);
    player.t.recoil.position.z = -1.5 * player.rec;
  }

  private breatheOut(surface: SurfaceConditions): void {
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
    player.reload = Math.max(0, player.reload - dt / factors.reload);
    player.heavy = Math.max(0, player.heavy - dt / factors.reload);
    player.rapidT = Math.max(0, player.rapidT - dt);
    player.shieldT = Math.max(0, player.shieldT - dt);
    player.doubleT = Math.max(0, player.doubleT - dt);
  }
}
