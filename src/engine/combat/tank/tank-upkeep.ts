import { angleDifference, clamp } from '../../../math/scalars';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { PlayerRecord } from '../../contracts/player-record';

const BELT_HEIGHT = 1.5;
const TORN_BELT_HEIGHT = 0.65;
/** Metres between two prints of the tracks. */
const PRINT_GAP = 0.95;
/** A slower tank leaves no prints, m/s. */
const PRINT_SPEED = 2.2;
/** Where the tracks leave the ground: behind the tank's middle and to either side of it, m. */
const PRINT_BEHIND = 2.8;
const PRINT_SIDES = [-2.12, 2.12];

/** `seconds` is the step's time as the loader's module lets it count. */
export function countDownReload(player: PlayerRecord, seconds: number): void {
  player.reload = Math.max(0, player.reload - seconds);
  player.heavy = Math.max(0, player.heavy - seconds);
}

/** The barrel slides forward again. */
export function easeRecoil(player: PlayerRecord, dt: number): void {
  player.rec = Math.max(0, player.rec - 3.5 * dt);
  player.t.recoil.position.z = -1.5 * player.rec;
}

/** Driving and traversing unsettle the aim; rest steadies it. */
export function steadyAim(player: PlayerRecord, dt: number): void {
  const turning = Math.abs(angleDifference(player.ty, player.previousTurretYaw)) / Math.max(dt, 0.001);
  player.previousTurretYaw = player.ty;
  const unrest = clamp(Math.abs(player.sp) / 5.5 + turning / 1.6, 0, 1.6);
  player.settle = clamp(player.settle + (unrest > 0.12 ? -2.4 * unrest : 0.9) * dt, 0, 1);
}

export function turnWheels(player: PlayerRecord, dt: number, speed = player.sp): void {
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
export function showTornBelts({ trackBelts }: TankRig, health: readonly [number, number]): void {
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

/** Tells where the two tracks leave their next prints. */
export class TrackPrints {
  /** m */
  private sincePrint = 0;

  constructor(private readonly stamp: (x: number, z: number, yaw: number) => void) {}

  update({ pos, yaw, sp }: PlayerRecord, dt: number): void {
    this.sincePrint += Math.abs(sp) * dt;
    if (Math.abs(sp) <= PRINT_SPEED || this.sincePrint <= PRINT_GAP) return;
    this.sincePrint = 0;
    const x = pos.x - PRINT_BEHIND * Math.sin(yaw);
    const z = pos.z - PRINT_BEHIND * Math.cos(yaw);
    for (const side of PRINT_SIDES) this.stamp(x + side * Math.cos(yaw), z - side * Math.sin(yaw), yaw);
  }
}
