import { Vector3 } from 'three';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { GroundFrame } from '../../../engine/contracts/ground-frame';
import { DestructibleStructure, NatureProp, TopplingTree } from '../../../engine/library';

/** In the flat map's axes, m/s. */
const SUPPORT_KICK = { x: 3, y: 3, z: 1 };
/** What stands on ground that has moved less stays as it is, m. */
const TOLERATED = 1;

const foot = new Vector3();

/** The structure loses its legs and comes down. */
export function knockOutSupports(structure: DestructibleStructure): void {
  if (!structure.alive) return;
  const kick = structure.siteDirection(SUPPORT_KICK);
  for (const { id, tag } of [...structure.parts.values()]) if (tag === 'support') structure.release(id, kick);
  structure.settle();
}

/** Notes how all that stands within `reach` metres of the summit stands, before the ground moves under it. */
export class Upheaval {
  private readonly standing: { entity: GameEntity; place: Vector3; altitude: number }[] = [];

  constructor(
    private readonly ground: GroundFrame,
    private readonly summit: Vector3,
    reach: number,
    entities: Iterable<GameEntity>,
  ) {
    for (const entity of entities) {
      const place = entity.g?.position;
      if (!place || !entity.alive || ground.distance(place, summit) > reach) continue;
      this.standing.push({ entity, place, altitude: ground.altitude(place) });
    }
  }

  /** Once the ground has moved: nothing is left hanging in the air or buried. Stones roll by themselves. */
  shakeDown(): void {
    const { ground, summit } = this;
    for (const { entity, place, altitude } of this.standing) {
      if (Math.abs(ground.altitude(place) - altitude) <= TOLERATED) continue;
      if (entity instanceof TopplingTree) entity.fall(foot.subVectors(place, summit));
      else if (entity instanceof NatureProp) this.setDown(entity, altitude);
      else if (entity instanceof DestructibleStructure && entity.kind === 'cable-station') knockOutSupports(entity);
    }
  }

  private setDown(prop: NatureProp, altitude: number): void {
    if (prop.propType === 'boulder') return;
    prop.leaveSharedView();
    prop.moveTo(this.ground.groundPoint(prop.g.position, altitude, foot), prop.g.quaternion);
    prop.standOnGround();
  }
}
