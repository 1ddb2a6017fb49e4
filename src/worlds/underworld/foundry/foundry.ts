import { Vector3 } from 'three';
import { roundSpec } from '../../../catalogues/round-spec';
import type { DestructibleStructure } from '../../../engine/library';
import { beats, flatLength } from '../../../math/scalars';
import type { ArmedCave } from '../blasts/cave-battle';
import { STEAM_BURST } from '../view/cave-effects';
import { buildFixtures } from './fixtures';
import { Foundation } from './foundation';
import { Furnace } from './furnace';
import { FurnaceFire } from './furnace-fire';
import { buildHall } from './hall';
import { buildMechanism, type FoundryMechanism } from './mechanism';
import { Scrap } from './scrap';
import { buildFuelStores, buildGantry, buildPumpHouse, buildStockRacks, type FuelStore } from './works';

export interface FoundryArchitecture {
  readonly halls: readonly DestructibleStructure[];
  readonly volatile: readonly FuelStore[];
  readonly pump: DestructibleStructure;
}

/** The blast, and what it does besides to every creature within its reach; m and hit points. */
const STEAM_BLAST = { radius: 62, damage: 260, reach: 65, scald: 200, push: 10 };
const FUEL_BLAST = { radius: 18, damage: 170, burn: 16 };
const FUEL = roundSpec('he');
const CLOUDS_PER_SECOND = 5;
/** The scrap hangs over this furnace, and bats live in it. */
const MIDDLE = 1;

const mouth = new Vector3();

/** The works on the cavern's floor: three furnaces that hold the dock, and the three mechanisms that help against them. */
export class Foundry {
  readonly furnaces: readonly Furnace[];
  readonly mechanisms: readonly FoundryMechanism[];
  readonly architecture: FoundryArchitecture;
  readonly scrap: Scrap;
  private readonly fire = new FurnaceFire();
  private readonly foundations: readonly Foundation[];

  constructor(private readonly cave: ArmedCave) {
    const { scene, layout, structureContext: ctx } = cave;
    const { makeCanvas } = cave.ctx.supplies;
    this.furnaces = layout.furnaces.map((site, index) => new Furnace(ctx, site, index, this.fire.material));
    buildGantry(ctx, makeCanvas);
    buildFixtures(scene, layout.furnaces[MIDDLE]!);
    this.mechanisms = layout.mechanisms.map((site) => buildMechanism(ctx, makeCanvas, site));
    this.foundations = [
      ...this.furnaces.map((furnace) => new Foundation(furnace, 10, 5)),
      ...this.mechanisms.map(({ structure }) => new Foundation(structure, 6.8, 6.8)),
    ];
    this.scrap = new Scrap(cave, this.furnaces[MIDDLE]!);
    const halls = layout.halls.map((site) => buildHall(ctx, site));
    const volatile = buildFuelStores(ctx);
    buildStockRacks(ctx);
    this.architecture = { halls, volatile, pump: buildPumpHouse(ctx, this.sluice) };
  }

  get sluice(): Vector3 {
    return this.mechanisms[0]!.structure.pos;
  }

  /** How many furnaces still burn. */
  remaining(): number {
    let lit = 0;
    for (const furnace of this.furnaces) if (furnace.isLit) lit++;
    return lit;
  }

  updateMechanisms(): void {
    for (const mechanism of this.mechanisms) {
      if (mechanism.active || mechanism.structure.parts.has(mechanism.trigger)) continue;
      mechanism.active = true;
      this.setOff(mechanism);
    }
    this.scrap.update();
  }

  updateIndustry(dt: number): void {
    const { time, effects } = this.cave;
    for (const foundation of this.foundations) foundation.update();
    for (const store of this.architecture.volatile) if (!store.triggered) this.watchFuel(store);
    this.fire.flicker(time.clock);
    const isSmokeDue = beats(time.clock, dt, CLOUDS_PER_SECOND);
    for (let index = 0; index < this.furnaces.length; index++) {
      const furnace = this.furnaces[index]!;
      if (!furnace.isLit && !furnace.reinforced) this.releaseCreatures(furnace, index);
      if (furnace.isLit && isSmokeDue) effects.chimneySmoke(mouth.set(0, furnace.chimneyRise, -2).add(furnace.pos));
    }
  }

  private setOff({ kind, structure }: FoundryMechanism): void {
    const { ctx, cooling } = this.cave;
    if (kind === 'sluice') {
      cooling.start();
      ctx.message('ЗАТВОР СБИТ. ВОДА ИДЁТ НА ЛАВУ — ДОЖДИСЬ ЗАСТЫВАНИЯ.');
    } else if (kind === 'pressure') {
      ctx.message('ПАРОВОЙ УДАР ПО ТВАРЯМ И ПЕЧАМ.');
      // The steam comes out of the boiler, which would otherwise shield everything from it.
      structure.body.blastTransmission = 1;
      this.blowOffSteam(structure.pos);
    } else {
      this.scrap.drop();
      ctx.message('МАГНИТ ОТКЛЮЧЁН. ЛОМ ЛЕТИТ В ПЕЧЬ.');
    }
  }

  private blowOffSteam(boiler: Vector3): void {
    const { explode, life } = this.cave;
    explode(boiler, STEAM_BLAST.radius, STEAM_BLAST.damage, undefined, STEAM_BURST);
    for (const creature of life.creatures) {
      if (!creature.alive || creature.pos.distanceTo(boiler) >= STEAM_BLAST.reach) continue;
      creature.hit(STEAM_BLAST.scald, boiler);
      const [x, z] = [creature.pos.x - boiler.x, creature.pos.z - boiler.z];
      const share = STEAM_BLAST.push / (flatLength(x, z) || 1);
      if (creature.alive) creature.shove(x * share, z * share);
    }
  }

  private watchFuel(store: FuelStore): void {
    const { structure, cores } = store;
    if (structure.parts.has(cores[0]!) && structure.parts.has(cores[1]!)) return;
    store.triggered = true;
    this.cave.explode(structure.pos, FUEL_BLAST.radius, FUEL_BLAST.damage, undefined, FUEL);
    this.cave.fires.light(structure.pos, FUEL_BLAST.burn);
  }

  private releaseCreatures(furnace: Furnace, index: number): void {
    const { ctx, life } = this.cave;
    const { x, z } = furnace.pos;
    const type = index === MIDDLE ? 'bat' : 'spider';
    furnace.reinforced = true;
    life.spawn({ type, x: x - 10, z: z + 14, id: 30 + 2 * index });
    life.spawn({ type, x: x + 10, z: z + 14, id: 31 + 2 * index });
    ctx.message('ПЕЧЬ ПОГАШЕНА. ТВАРИ ВЫРВАЛИСЬ ИЗ ЦЕХА.');
  }
}
