import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { InputState } from '../../contracts/control-state';
import type { FlatTerrain, WorldSite } from '../../contracts/flat-terrain';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Feed, RunFlags } from '../../contracts/run-state';
import type { Slots } from '../../contracts/slots';
import type { HelicopterCarrier } from '../../contracts/sub-world';
import type { FindTankStart } from '../../contracts/tank-start';
import type { FlatAirliftContext, SurfaceAirlift } from '../../contracts/world-context';
import { readDrive } from '../control/input-state';
import type { PlayerAim } from '../control/player-aim';
import type { TankPlacement } from '../run/tank-placement';
import type { SurfaceApocalypseHost } from './apocalypse-host';
import type { SurfaceSeat } from './surface-seat';

interface HelicopterReturnParts {
  scene: FlatAirliftContext['scene'];
  physics: FlatAirliftContext['physics'];
  terrain: FlatTerrain;
  touchMode: boolean;
  player: PlayerRecord;
  input: InputState;
  run: RunFlags;
  feed: Feed;
  slots: Slots;
  aim: PlayerAim;
  placement: TankPlacement;
  findStart: FindTankStart;
  seat: SurfaceSeat;
  apocalypse: SurfaceApocalypseHost;
  makeAirlift(context: FlatAirliftContext, carrier: HelicopterCarrier): SurfaceAirlift;
}

/** Over the summit, where the gun waits for something to shoot at, m. */
const AIM_RISE = 25;
const LANDING_RINGS = [85, 105, 125, 150]; // m
const DELIVERY_RINGS = [65, 85, 105, 125];

const heart = new Vector3();

/** Brings the tank from the underworld back onto the flat map. */
export class HelicopterReturn {
  /** Stays when it has landed, and flies off. */
  airlift?: SurfaceAirlift;

  constructor(private readonly parts: HelicopterReturnParts) {}

  /** `yaw` is the heading that the tank had when it went down. */
  carry(carrier: HelicopterCarrier, gate: WorldSite, summit: WorldSite, yaw: number): void {
    const { seat, slots, makeAirlift } = this.parts;
    seat.takeBack();
    slots.carrier = this.airlift = makeAirlift(this.context(gate, summit, yaw), carrier);
    seat.hang(carrier.heading);
    this.aimOver(summit);
  }

  /** Without a helicopter the tank just stands near the summit. */
  deliver(summit: WorldSite, yaw: number): void {
    const { seat, placement } = this.parts;
    seat.takeBack();
    placement.placeTankAtSpawn(summit, { distances: DELIVERY_RINGS, ...this.home(yaw) });
  }

  private aimOver({ x, y, z }: Point3): void {
    this.parts.aim.aimTurretAt([x, y + AIM_RISE, z]);
  }

  private context(gate: WorldSite, summit: WorldSite, yaw: number): FlatAirliftContext {
    const { scene, physics, terrain, touchMode, player, input, run, feed, aim, placement, findStart, apocalypse } =
      this.parts;
    const command = { throttle: 0, steer: 0, brake: false };
    return {
      scene,
      physics,
      player,
      touch: touchMode,
      trackAim: () => {
        const boss = apocalypse.current?.boss;
        if (boss) aim.aimTurretAt(boss.heart.getWorldPosition(heart).toArray());
        else this.aimOver(summit);
      },
      gate,
      summit,
      half: terrain.half,
      halfZ: terrain.halfZ,
      height: (x, z) => terrain.terrainHeight(x, z),
      paused: () => run.paused,
      message: (text) => feed.message(text),
      keys: () => input.keys,
      input: () => readDrive(input, command),
      landing: () => findStart(summit, placement.spawnContext(), { distances: LANDING_RINGS, ...this.home(yaw) }),
    };
  }

  private home(yaw: number): { fallback: Home; lastResort: Home } {
    const { x, z } = this.parts.placement.homeSpawn;
    const home = { x, z, yaw };
    return { fallback: home, lastResort: home };
  }
}

interface Home {
  x: number;
  z: number;
  yaw: number;
}
