import { Vector3 } from 'three';
import { MODULE_SMOKE } from '../../../catalogues/armour';
import type { TankClassId } from '../../../catalogues/ids';
import { TankClassTable } from '../../../catalogues/tank-classes';
import { clamp } from '../../../math/scalars';
import { type Triple, toTriple } from '../../../math/vectors';
import type { EnemyTankEntity } from '../../contracts/battle-context';
import type { GameEntity } from '../../contracts/game-entity';
import type { CombatInspection } from '../../contracts/korvant-game';
import type { CombatRig, CombatTank, ModuleFactors, TankCombat, TankModule } from '../../contracts/tank-hit';

/** Seconds of standing still that a repair of the modules takes. */
const MODULE_REPAIR_TIME = 5.5;
const SMOKE_INTERVAL = 0.22; // s
const MODULES: readonly TankModule[] = ['engine', 'turret', 'ammo'];

const up = new Vector3(0, 1, 0);
const muzzle = new Vector3();
const breech = new Vector3();
const forward = new Vector3();
const lateral = new Vector3();

/** Only tells the records apart. */
let lastId = 0;

export function rigOf(tank: CombatTank): CombatRig | undefined {
  return tank.t ?? tank.tank;
}

export function isEnemyTank(entity: object | undefined): entity is EnemyTankEntity {
  return (entity as GameEntity | undefined)?.kind === 'enemy';
}

/** The unit direction in which the gun points when it is not turned, in the rig's own frame. */
function forwardOf(rig: CombatRig | undefined): Triple {
  if (rig?.g && rig.muzzleTip && rig.recoil) {
    rig.g.updateWorldMatrix(true, true);
    rig.g.worldToLocal(rig.muzzleTip.getWorldPosition(muzzle));
    rig.g.worldToLocal(rig.recoil.getWorldPosition(breech));
    forward.subVectors(muzzle, breech);
    if (forward.length() >= 1e-4) return toTriple(forward.setY(0).normalize());
  }
  return [0, 0, 1];
}

/** The tank's inner state, made on first use. */
export function combatState(
  tank: CombatTank,
  { model, tank: rig = rigOf(tank) }: { model?: string; tank?: CombatRig } = {},
): TankCombat {
  if (tank.combat) return tank.combat;
  const name = model ?? rig?.model ?? tank.model ?? 'worker';
  tank.combat = {
    id: `tank-combat:${++lastId}`,
    version: 1,
    model: Object.hasOwn(TankClassTable, name) ? (name as TankClassId) : 'worker',
    forward: forwardOf(rig),
    modules: { engine: 100, turret: 100, ammo: 100 },
    ammoCookoff: false,
    repair: 0,
    repairs: 0,
    serial: 0,
    seen: new Set(),
    lastHit: undefined,
    effectTime: 0,
  };
  return tank.combat;
}

/** Whoever asks on every step brings the record to fill. */
export function combatFactors(
  tank: CombatTank,
  out: ModuleFactors = { drive: 1, turn: 1, turret: 1, reload: 1 },
): ModuleFactors {
  const { modules } = combatState(tank);
  const engine = clamp(modules.engine / 100, 0, 1);
  const turret = clamp(modules.turret / 100, 0, 1);
  out.drive = 0.32 + 0.68 * engine;
  out.turn = 0.5 + 0.5 * engine;
  out.turret = 0.28 + 0.72 * turret;
  out.reload = 1 + 1.4 * (1 - turret);
  return out;
}

export function modulesDamaged(tank: CombatTank): boolean {
  const { engine, turret, ammo } = combatState(tank).modules;
  return Math.min(engine, turret, ammo) < 100;
}

export function repairModules(tank: CombatTank): true {
  const combat = combatState(tank);
  for (const module of MODULES) combat.modules[module] = 100;
  combat.ammoCookoff = false;
  combat.repair = 0;
  combat.repairs++;
  return true;
}

export interface RepairConditions {
  /** The crew was told to repair. */
  repair?: boolean;
  /** m/s */
  speed?: number;
  grounded?: boolean;
  /** Depth under the tank, m. */
  water?: number;
}

/** A crew works only on a tank that stands still on its tracks and out of deep water. */
export function canRepair({ speed = 0, grounded = true, water = 0 }: RepairConditions): boolean {
  return Math.abs(speed) < 0.7 && grounded && water < 1.3;
}

/** True on the step that completes a repair of the modules. */
export function stepModuleRepair(tank: CombatTank, dt: number, conditions: RepairConditions): boolean {
  const combat = combatState(tank);
  if (!conditions.repair || !modulesDamaged(tank) || !canRepair(conditions)) {
    combat.repair = 0;
    return false;
  }
  combat.repair += dt;
  return combat.repair >= MODULE_REPAIR_TIME && repairModules(tank);
}

interface ModuleSmoke {
  module: TankModule;
  /** In the world. */
  point: Vector3;
  fire: boolean;
  size: number;
}

const NO_SMOKE: readonly ModuleSmoke[] = [];

/** Where the tank's damaged modules smoke now; mostly nowhere, for a puff comes only every 0.22 s. */
export function damageSmokePoints(tank: CombatTank, dt: number): readonly ModuleSmoke[] {
  const combat = combatState(tank);
  combat.effectTime += dt;
  if (combat.effectTime < SMOKE_INTERVAL) return NO_SMOKE;
  combat.effectTime %= SMOKE_INTERVAL;
  const rig = rigOf(tank);
  if (!rig?.g || !modulesDamaged(tank)) return NO_SMOKE;

  forward.fromArray(combat.forward);
  lateral.crossVectors(up, forward);
  rig.g.updateWorldMatrix(true, false);
  const smoke: ModuleSmoke[] = [];
  for (const module of MODULES) {
    const health = combat.modules[module];
    if (health >= 65) continue;
    const [x, y, z] = MODULE_SMOKE[module];
    const point = new Vector3().addScaledVector(lateral, x).addScaledVector(up, y).addScaledVector(forward, z);
    const fire = module === 'ammo' && combat.ammoCookoff;
    smoke.push({ module, point: rig.g.localToWorld(point), fire, size: health < 25 ? 1.1 : 0.65 });
  }
  return smoke;
}

/** The tank's combat state as plain data. */
export function combatSnapshot(tank: CombatTank): CombatInspection {
  const { id, model, modules, ammoCookoff, repair, repairs, lastHit } = combatState(tank);
  return {
    id,
    model,
    modules: { ...modules },
    factors: combatFactors(tank),
    ammoCookoff,
    repair: repair / MODULE_REPAIR_TIME,
    repairs,
    lastHit: lastHit && { ...lastHit, modules: lastHit.modules.map((module) => ({ ...module })) },
  };
}
