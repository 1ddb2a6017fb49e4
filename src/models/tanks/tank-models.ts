import type { TankClassId } from '../../catalogues/ids';
import { TankClassTable } from '../../catalogues/tank-classes';
import type { FleetForms } from '../fleet/fleet-forms';
import { buildFleetTank } from '../fleet/fleet-tank';
import type { MeshKit } from '../kit/mesh-kit';
import { buildProceduralTank } from './procedural-tank';
import type { TankPaint } from './tank-paint';
import type { TankRig } from './tank-rig';

/** Hull, turret and dark parts of the player's tank. */
export const PLAYER_COLOURS = [0x4e6b3f, 0x577346, 0x2c3a26] as const;

/** Builds every tank that is drawn, from its model file where that is loaded. */
export class TankModels {
  constructor(
    private readonly forms: FleetForms,
    private readonly paint: TankPaint,
  ) {}

  /** The colours (24-bit) are for a tank of plain parts; paints replace them. */
  buildTankModel(kit: MeshKit, hull: number, turret: number, dark: number, model = 'worker', skin = 'army'): TankRig {
    return (
      (Object.hasOwn(TankClassTable, model) && this.buildFleetTank(model as TankClassId, skin)) ||
      buildProceduralTank(kit, this.paint, { hull, turret, dark }, model, skin)
    );
  }

  /** Undefined while the class's model file is not loaded. */
  buildFleetTank(model: TankClassId, skin: string): TankRig | undefined {
    return buildFleetTank(this.forms, this.paint, model, skin);
  }
}
