import { Mesh, Vector3 } from 'three';
import type { Detach } from '../../../engine/contracts/debris';
import type { ChainInfo, PartImpact } from '../../../engine/contracts/game-entity';
import { STRUCTURE_GEOMETRIES } from '../../../engine/library';
import { UP } from '../../../math/axes';
import { clamp } from '../../../math/scalars';
import { copyPoint } from '../../../math/vectors';
import type { CaveFloor } from '../floor/cave-floor';
import type { CaveExpanse } from '../rock/cave-expanse';
import { IMPACT_RADIUS, impactStrength } from '../rock/heavy-impact';
import { caveMaterial } from '../view/cave-material';

interface CratersParts {
  floor: Pick<CaveFloor, 'height' | 'dig'>;
  expanse: Pick<CaveExpanse, 'deform' | 'lastNormal'>;
  detach: Detach;
  /** Floor or rock has moved. */
  groundChanged(point: Vector3, radius: number): void;
}

/** The bowl in the floor by the blast's radius, m; a blast farther above or below the floor leaves it alone. */
const BOWL = { radiusShare: 0.55, narrowest: 4, widest: 12, depthShare: 0.13, deepest: 2.5, reach: 5 };
const CHIPS = 8;
const CHIP_COLOURS = [0x7a7971, 0x52626a];
const CHIP_DENSITY = 170; // kg/m³

const velocity = new Vector3();

export function rockChip(index: number): Mesh {
  const size = 0.35 + 0.22 * (index % 4);
  const chip = new Mesh(STRUCTURE_GEOMETRIES.box, caveMaterial(CHIP_COLOURS[index % 2]!));
  chip.scale.set(size, 0.8 * size, size);
  chip.userData.debrisDensity = CHIP_DENSITY;
  return chip;
}

/** Dents the rock and digs the floor. There is no greatest depth: deep enough, a crater fills with lava. */
export class Craters {
  constructor(private readonly parts: CratersParts) {}

  /** Returns how many points of floor and rock moved. */
  readonly crater = (point: Vector3, radius: number, strength: number, chain?: ChainInfo): number => {
    const { floor, expanse, groundChanged } = this.parts;
    let moved = expanse.deform(point, radius, strength);
    if (Math.abs(point.y - floor.height(point.x, point.z)) < BOWL.reach) {
      const width = clamp(BOWL.radiusShare * radius, BOWL.narrowest, BOWL.widest);
      moved += floor.dig(point.x, point.z, width, Math.min(BOWL.deepest, BOWL.depthShare * radius) * strength);
    }
    if (moved === 0) return 0;
    groundChanged(point, radius);
    this.throwChips(point, expanse.lastNormal ?? UP, chain);
    return moved;
  };

  /** Something heavy has struck floor or rock; false when it was too weak. */
  kineticCrater(blow: PartImpact): number | false {
    const { position, root, depth } = blow;
    const strength = impactStrength(blow);
    if (strength === 0) return false;
    const chain = { root, depth: depth + 1, source: 'ПОРОДА' };
    return this.crater(copyPoint(position, new Vector3()), IMPACT_RADIUS, strength, chain);
  }

  private throwChips(point: Vector3, normal: Readonly<Vector3>, chain?: ChainInfo): void {
    for (let index = 0; index < CHIPS; index++) {
      const chip = rockChip(index);
      chip.position.copy(point).addScaledVector(normal, 0.8);
      velocity.set(3 * Math.sin(2.4 * index), 1, 3 * Math.cos(2.4 * index)).addScaledVector(normal, 4 + 0.5 * index);
      this.parts.detach(chip, velocity, undefined, chain);
    }
  }
}
