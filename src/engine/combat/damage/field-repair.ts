import type { BattleContext } from '../../contracts/battle-context';
import type { InputState } from '../../contracts/control-state';
import type { PlayerCombatContext, RunningGear } from '../../contracts/player-combat';
import { combatFactors, type RepairConditions, stepModuleRepair } from './tank-combat';
import type { TrackDamage } from './track-damage';

const MODULES_DONE = 'УЗЛЫ ТАНКА ВОССТАНОВЛЕНЫ.';
const TRACKS_DONE = 'ГУСЕНИЦЫ СОБРАНЫ. ПОЕХАЛИ.';

function isGrounded({ vehicle }: RunningGear): boolean {
  if (!vehicle) return true;
  for (const wheel of vehicle.wheelInfos) if (wheel.isInContact) return true;
  return false;
}

/** The crew mends modules and tracks while the tank stands still and the repair key is held. */
export class FieldRepair {
  private readonly tracks: [number, number] = [1, 1];
  private readonly conditions: Required<RepairConditions> = { repair: false, speed: 0, grounded: true, water: 0 };

  constructor(
    private readonly battle: Pick<BattleContext, 'player' | 'feed'>,
    private readonly input: InputState,
    private readonly trackDamage: TrackDamage,
  ) {}

  /** True on the step that completes a repair of the modules. */
  fieldRepairModules(dt: number, physics: RunningGear, water = 0): boolean {
    const { trackDamage } = this;
    const conditions = this.readConditions(physics, water);
    conditions.repair ||= trackDamage.requested;
    const isDone = stepModuleRepair(this.battle.player, dt, conditions);
    if (isDone && !trackDamage.isDamaged) trackDamage.requested = false;
    return isDone;
  }

  /** True on the step that completes a repair of modules or tracks. */
  stepFieldRepair(dt: number, physics: RunningGear, water = 0): boolean {
    const modulesDone = this.fieldRepairModules(dt, physics, water);
    const tracksDone = this.trackDamage.update(dt, this.readConditions(physics, water));
    if (modulesDone || tracksDone) this.battle.feed.message(modulesDone ? MODULES_DONE : TRACKS_DONE);
    return modulesDone || tracksDone;
  }

  playerCombatContext(): PlayerCombatContext {
    const { player } = this.battle;
    return {
      damage: player.damage,
      factors: () => combatFactors(player),
      tracks: () => {
        const { left, right } = this.trackDamage.state();
        this.tracks[0] = left;
        this.tracks[1] = right;
        return this.tracks;
      },
      stepFieldRepair: (dt, physics, water) => this.stepFieldRepair(dt, physics, water),
    };
  }

  private readConditions(physics: RunningGear, water: number): Required<RepairConditions> {
    const { conditions } = this;
    conditions.repair = this.input.keys.KeyF === true;
    conditions.speed = this.battle.player.sp;
    conditions.grounded = isGrounded(physics);
    conditions.water = water;
    return conditions;
  }
}
