import type { DestructibleStructure } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';
import type { CaveExpanse } from '../rock/cave-expanse';
import { type CaveRoom, roomSpot } from '../rock/room-plan';
import type { CaveLamp, MineSite } from './mine-site';
import { MiningMachine } from './mining-machine';
import { buildBridgeRibs, buildWayfinding, buildWorkLight } from './route-fittings';
import { buildVein, planVeins } from './veins';

/** The mine's breakable gear: machines, veins, the bridges' ribs, markers and work lights. */
export class CaveIndustry {
  /** Two on the foundry's floor, then one in each room. */
  readonly machines: readonly MiningMachine[];
  readonly crystals: readonly DestructibleStructure[];
  /** The working and the galleries add theirs. */
  readonly lamps: CaveLamp[];

  constructor(site: MineSite) {
    const { expanse, structureContext } = site;
    this.machines = machineSites(expanse).map(
      ({ position, yaw }, index) => new MiningMachine(site, index % 2 ? 'drill' : 'excavator', position, yaw, index),
    );
    this.crystals = planVeins(site.seed, expanse, site.height).map((plan) => buildVein(structureContext, plan));
    for (const bridge of expanse.bridges) buildBridgeRibs(site, bridge);
    buildWayfinding(site);
    this.lamps = expanse.rooms.map((room) => buildWorkLight(site, room));
  }

  update(dt: number): void {
    for (const machine of this.machines) machine.update(dt);
  }

  state() {
    return {
      machines: this.machines.map((machine) => machine.state()),
      crystalClusters: this.crystals.length,
      crystalParts: this.crystals.reduce((sum, { parts }) => sum + parts.size, 0),
    };
  }
}

function machineSites({ rooms, support }: CaveExpanse): { position: Point3; yaw: number }[] {
  const inRoom = (room: CaveRoom, side: number, out: number, turn: number) => {
    const spot = roomSpot(room, side, out);
    return { position: spot.setY(support(spot.x, spot.z, spot.y + 8)), yaw: room.yaw + turn };
  };
  return [
    { position: { x: -54, y: 0, z: -105 }, yaw: 0.65 },
    { position: { x: 74, y: 0, z: -58 }, yaw: -0.55 },
    // The first stands aside from the way through the plug, with its bucket at the plug's middle.
    ...rooms.map((room, index) => (index === 0 ? inRoom(room, -10, 8, 0.45) : inRoom(room, 0, 0, 0))),
  ];
}
