import type { Camera, Frustum, Object3D, Vector3 } from 'three';
import type { QualityLevel } from '../../catalogues/ids';
import type { ContactHit, GameEntity } from '../../engine/contracts/game-entity';
import { areCloserThan, type Point3 } from '../../math/vectors';
import type { Species } from './creatures/traits';
import type { CreatureSite, CreatureType } from './layout/underworld-layout';

/** A spider, a brute or a bat, as the world sees it. */
export interface CaveCreature extends GameEntity {
  readonly type: CreatureType;
  readonly species: Species;
  readonly index: number;
  /** rad */
  readonly yaw: number;
  readonly alerted: boolean;
  hit(damage: number, origin: Vector3): unknown;
  /** Moves it over the ground by so many metres, with its rig and its body. */
  shove(x: number, z: number): void;
  update(dt: number): undefined;
  aimPoint(): Point3;
  state(): unknown;
}

/** Without a height it stands on the lowest floor. */
export interface SpawnSite extends CreatureSite {
  y?: number;
}

/** What grows or stands about in the cave and is no structure: fungi, roof crystals, the galleries' dressing. */
interface CaveScenery {
  /** What rounds can meet of it. The list may grow, but never loses a member. */
  readonly targets?: readonly GameEntity[];
  update?(dt: number): void;
  render?(camera: Camera, quality: QualityLevel, clock: number, view: Frustum): void;
  /** One of each thing that it adds to the scene later, for the shaders' warm-up. */
  samples?(): Object3D[];
  blast?(point: Vector3, radius: number, damage: number, hit?: ContactHit['hit']): void;
  /** A crater has moved floor or rock. */
  groundChanged(point: Vector3, radius: number): void;
}

/** Creatures farther from the player than this (m) think only on every sixth step. */
const NEAR = 190;
const FAR_STRIDE = 6;

/** Everything that lives and grows in the cave, and the one place from which the world steps and shakes it. */
export class CaveLife {
  /** Living and dead. */
  readonly creatures: CaveCreature[] = [];
  /** In the order of their making, which is the order in which they are stepped and hear of blasts. */
  readonly scenery: CaveScenery[] = [];
  /** Makes a creature. Set once the rock and the structures stand, since it looks for room between them. */
  breed?: (site: SpawnSite) => CaveCreature;
  private hasFractured = false;

  spawn(site: SpawnSite): CaveCreature | undefined {
    const creature = this.breed?.(site);
    if (creature) this.creatures.push(creature);
    return creature;
  }

  /** True for the first who asks in a step: breaking a rig up is dear, and the steam blast kills a whole pack at once. */
  claimFracture(): boolean {
    const isFirst = !this.hasFractured;
    this.hasFractured = true;
    return isFirst;
  }

  livingCreatures(): number {
    let living = 0;
    for (const { alive } of this.creatures) if (alive) living++;
    return living;
  }

  updateCreatures(dt: number, ticks: number, player: Point3): void {
    this.hasFractured = false;
    for (const creature of this.creatures) {
      if (areCloserThan(creature.pos, player, NEAR)) creature.update(dt);
      else if (ticks % FAR_STRIDE === 0) creature.update(FAR_STRIDE * dt);
    }
  }

  updateScenery(dt: number): void {
    for (const scenery of this.scenery) scenery.update?.(dt);
  }
}
