import { angleDifference, clamp } from '../../../math/scalars';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { RunningGear } from '../../contracts/player-combat';
import type { PlayerRecord } from '../../contracts/player-record';
import type { CommonWorldContext } from '../../contracts/world-context';

const BELT_HEIGHT = 1.5;
const TORN_BELT_HEIGHT = 0.65;
/** Whoever looks after the tank, and what he hears of it. */
export type TankCrew = Pick<CommonWorldContext, 'player' | 'factors' | 'tracks' | 'stepFieldRepair' | 'drone'>;

/** Running gear that is told what is left of the tracks. */
interface TrackedGear extends RunningGear {
  trackHealth?: readonly [number, number];
}

/** What happens to the player's tank in every step, in whatever world it is. A world adds only what is its own. */
export class TankUpkeep {
  constructor(
    private readonly crew: TankCrew,
    private readonly settleAim = steadyAim,
  ) {}

  /** Before the physics step. `water` is its depth round the tank, m. */
  tendTracks(dt: number, gear: TrackedGear, water: number): void {
    const { player, tracks, stepFieldRepair } = this.crew;
    const health = tracks();
    gear.trackHealth = health;
    showTornBelts(player.t, health);
    stepFieldRepair(dt, gear, water);
  }

  /** After it. `rolled` is the speed over what the tank stands on, m/s. */
  update(dt: number, rolled = this.crew.player.sp): void {
    const { player, factors, drone } = this.crew;
    if (player.alive) {
      turnWheels(player, dt, rolled);
      this.settleAim(player, dt);
      easeRecoil(player, dt);
      countDownReload(player, dt / factors().reload);
      countDownSupplies(player, dt);
    }
    drone(player.sp, player.alive);
  }
}

/** `seconds` is the step's time as the loader's module lets it count. */
function countDownReload(player: PlayerRecord, seconds: number): void {
  player.reload = Math.max(0, player.reload - seconds);
  player.heavy = Math.max(0, player.heavy - seconds);
}

/** Rapid fire, shield and double damage run out. */
function countDownSupplies(player: PlayerRecord, dt: number): void {
  player.rapidT = Math.max(0, player.rapidT - dt);
  player.shieldT = Math.max(0, player.shieldT - dt);
  player.doubleT = Math.max(0, player.doubleT - dt);
}

/** The barrel slides forward again. */
function easeRecoil(player: PlayerRecord, dt: number): void {
  player.rec = Math.max(0, player.rec - 3.5 * dt);
  player.t.recoil.position.z = -1.5 * player.rec;
}

/** Driving and traversing unsettle the aim; rest steadies it. */
function steadyAim(player: PlayerRecord, dt: number): void {
  const turning = Math.abs(angleDifference(player.ty, player.previousTurretYaw)) / Math.max(dt, 0.001);
  player.previousTurretYaw = player.ty;
  const unrest = clamp(Math.abs(player.sp) / 5.5 + turning / 1.6, 0, 1.6);
  player.settle = clamp(player.settle + (unrest > 0.12 ? -2.4 * unrest : 0.9) * dt, 0, 1);
}

function turnWheels(player: PlayerRecord, dt: number, speed: number): void {
  player.wheelPhase += speed * dt * 0.78;
  const play = 0.045 + 0.035 * clamp(Math.abs(speed) / 12, 0, 1);
  const { wheels } = player.t;
  for (let index = 0; index < wheels.length; index++) {
    const wheel = wheels[index]!;
    wheel.rotation.x = player.wheelPhase;
    wheel.position.y = (wheel.userData.restY ?? 0.8) + Math.sin(player.wheelPhase + 1.83 * index) * play;
  }
}

/** A torn track lies flat on the wheels. */
function showTornBelts({ trackBelts }: TankRig, health: readonly [number, number]): void {
  for (let side = 0; side < trackBelts.length; side++) {
    const { belt, baseHeight = BELT_HEIGHT } = trackBelts[side]!;
    belt.scale.y = baseHeight * (health[side] === 0 ? TORN_BELT_HEIGHT / BELT_HEIGHT : 1);
  }
}

/** For a frame. Of a torn belt every fourth link is left. */
export function showTrackLinks(rig: TankRig, health: readonly number[], shown: boolean): void {
  for (let side = 0; side < rig.trackBelts.length; side++) {
    const { links } = rig.trackBelts[side]!;
    const isWhole = (health[side] ?? 0) > 0;
    for (let index = 0; index < links.length; index++) links[index]!.visible = shown && (isWhole || index % 4 === 0);
  }
  rig.syncTracks();
}
