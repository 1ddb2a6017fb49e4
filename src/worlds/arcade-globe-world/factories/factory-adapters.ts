import type { WorldSite } from '../../../engine/contracts/flat-terrain';
import type { FlatPose } from '../../../engine/contracts/structure-context';
import {
  Airship,
  buildAircraft,
  buildAirport,
  buildBunker,
  buildCheckpoint,
  buildDish,
  buildFumarole,
  buildHangar,
  buildOilDepot,
  buildPocketSpaceport,
  buildSilo,
  buildSpaceport,
  buildTower,
  buildWatchtower,
  Cableway,
  ChickenCoop,
  ClimateShip,
  type DestructibleStructure,
  NatureProp,
  Rockslide,
} from '../../../engine/library';
import type { Triple } from '../../../math/vectors';
import { sourceAnchorFrame } from './anchor-frames';
import { GlobeGate } from './globe-gate';
import { GlobeYard } from './globe-yard';
import type { StageContext } from './stage-context';

/** What was rebuilt, by what the panels and the event menu ask for. Towers and dishes also stand under their site's id. */
interface StageSystems {
  climateShips: ClimateShip[];
  airports: DestructibleStructure[];
  oilDepots: DestructibleStructure[][];
  frontier: DestructibleStructure[];
  hangars: DestructibleStructure[];
  aircraft: DestructibleStructure[];
  towers: DestructibleStructure[];
  natureProps: NatureProp[];
  rockslides: Rockslide[];
  /** The first one. */
  rockslide?: Rockslide;
  spaceport?: ReturnType<typeof buildSpaceport>;
  pocketPort?: ReturnType<typeof buildPocketSpaceport>;
  silo?: ReturnType<typeof buildSilo>;
  airport?: DestructibleStructure;
  oil?: DestructibleStructure[];
  icebreaker?: ClimateShip;
  cruiser?: ClimateShip;
  dish?: DestructibleStructure;
  radio?: DestructibleStructure;
  radar?: DestructibleStructure;
  cableway?: Cableway;
  coop?: ChickenCoop;
  yard?: GlobeYard;
  physicalYard?: GlobeYard;
  airship?: Airship;
  gate?: GlobeGate;
}

type AircraftType = Parameters<typeof buildAircraft>[2];
type ShipType = ClimateShip['shipType'];

/** All that any builder was called with; each adapter reads what its own was given. */
export interface FactoryArguments {
  site: WorldSite & ConstructorParameters<typeof NatureProp>[1];
  type: AircraftType | ShipType;
  options?: { radar?: boolean; half?: number; halfZ?: number; seed?: number };
  small?: boolean;
  lower: FlatPose;
  upper: FlatPose;
  position: Triple;
  groupAnchor?: FlatPose;
}

/** Answers the built object itself, never a wrapper: the captured roles are paths through it. */
type FactoryAdapter = (ctx: StageContext, args: FactoryArguments, systems: StageSystems) => object;

export const noSystems = (): StageSystems => ({
  climateShips: [],
  airports: [],
  oilDepots: [],
  frontier: [],
  hangars: [],
  aircraft: [],
  towers: [],
  natureProps: [],
  rockslides: [],
});

function listed<Built>(list: Built[], built: Built): Built {
  list.push(built);
  return built;
}

/** Enters it under each of the names. */
function named<Built>(systems: StageSystems, names: readonly string[], built: Built): Built {
  for (const name of names) Object.assign(systems, { [name]: built });
  return built;
}

const outpost =
  (build: typeof buildBunker): FactoryAdapter =>
  (ctx, { site }, systems) =>
    listed(systems.frontier, build(ctx, site));

/** It flies the flat map's circle, over the chart. */
function adaptAirship(ctx: StageContext, { site, options }: FactoryArguments): Airship {
  const { surface } = ctx;
  return new Airship(ctx, site, {
    ...options,
    course(ship, target) {
      const { position } = ship.body;
      const { x, z } = ship.circlePoint(target);
      const height = ship.cruiseHeight(surface.h(position), surface.heightAt(x, z));
      surface.chart.point(x, z, height, target);
      return height + surface.radius - surface.center.distanceTo(position);
    },
  });
}

function adaptRockslide(ctx: StageContext, { site }: FactoryArguments): Rockslide {
  const { arcade } = ctx;
  const { position, quaternion } = sourceAnchorFrame(ctx.surface, site);
  return new Rockslide(
    {
      ctx,
      counters: arcade.counters,
      reward: (name, points) => arcade.reward(name, points),
      trackImpact: (body, source) => arcade.trackImpact(body, source),
    },
    { ...site, x: position.x, y: position.y, z: position.z, quaternion },
  );
}

function adaptCableway(ctx: StageContext, { lower, upper }: FactoryArguments): Cableway {
  const framed = (site: FlatPose) => ({ ...site, frame: sourceAnchorFrame(ctx.surface, site) });
  const cableway = new Cableway(ctx, framed(lower), framed(upper));
  // The contract for the cabin is done when its cable breaks.
  Object.assign(cableway.cabin, { cableway });
  return cableway;
}

/** By the name under which the flat map recorded the builder. */
export const nativeFactoryAdapters: Readonly<Record<string, FactoryAdapter | undefined>> = {
  buildSpaceport: (ctx, { site }, systems) => named(systems, ['spaceport'], buildSpaceport(ctx, site)),
  buildPocketSpaceport: (ctx, { site }, systems) => named(systems, ['pocketPort'], buildPocketSpaceport(ctx, site)),
  buildSilo: (ctx, { site }, systems) => named(systems, ['silo'], buildSilo(ctx, site)),
  buildAirport: (ctx, { site }, systems) =>
    named(systems, systems.airport ? [] : ['airport'], listed(systems.airports, buildAirport(ctx, site))),
  buildOilDepot: (ctx, { site }, systems) =>
    named(systems, systems.oil ? [] : ['oil'], listed(systems.oilDepots, buildOilDepot(ctx, site))),
  buildHangar: (ctx, { site }, systems) => listed(systems.hangars, buildHangar(ctx, site)),
  buildAircraft: (ctx, { site, type }, systems) =>
    listed(systems.aircraft, buildAircraft(ctx, site, type as AircraftType)),
  buildTower: (ctx, { site, options }, systems) =>
    named(systems, [site.id], listed(systems.towers, buildTower(ctx, site, options))),
  buildDish: (ctx, { site, small }, systems) =>
    named(systems, [site.id, 'dish'], listed(systems.towers, buildDish(ctx, site, small))),
  buildFumarole: outpost(buildFumarole),
  buildBunker: outpost(buildBunker),
  buildCheckpoint: outpost(buildCheckpoint),
  buildWatchtower: outpost(buildWatchtower),
  ClimateShip: (ctx, { site, type }, systems) =>
    named(systems, [type], listed(systems.climateShips, new ClimateShip(ctx, site, type as ShipType))),
  Cableway: (ctx, args, systems) => named(systems, ['cableway'], adaptCableway(ctx, args)),
  NatureProp: (ctx, { site }, systems) => listed(systems.natureProps, new NatureProp(ctx, site)),
  ChickenCoop: (ctx, { site, options }, systems) => named(systems, ['coop'], new ChickenCoop(ctx, site, options)),
  PhysicsYard: (ctx, { position }, systems) => named(systems, ['yard', 'physicalYard'], new GlobeYard(ctx, position)),
  Airship: (ctx, args, systems) => named(systems, ['airship'], adaptAirship(ctx, args)),
  Rockslide: (ctx, args, systems) =>
    named(systems, systems.rockslide ? [] : ['rockslide'], listed(systems.rockslides, adaptRockslide(ctx, args))),
  UnderworldGate: (ctx, { site }, systems) => named(systems, ['gate'], new GlobeGate(ctx, site)),
};
