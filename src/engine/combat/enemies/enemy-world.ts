import type { TankRig } from '../../../models/tanks/tank-rig';
import type { BattleContext } from '../../contracts/battle-context';
import type { ModuleEffects } from '../damage/module-effects';
import type { BurntWrecks } from './burnt-wrecks';
import type { LineOfSight } from './line-of-sight';

/** What enemy tanks need of the flat map that they fight on. */
export interface EnemyWorld {
  battle: BattleContext;
  /** The map code: it has a say in who wears which pattern. */
  seed: number;
  moduleEffects: Pick<ModuleEffects, 'moduleDamageEffects' | 'emitModuleSmoke'>;
  lineOfSight: LineOfSight;
  wrecks: BurntWrecks;
  makeTankRig(hull: number, turret: number, dark: number, model?: string, skin?: string): TankRig;
}
