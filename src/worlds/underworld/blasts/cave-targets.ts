import type { Vector3 } from 'three';
import type { ContactHit, GameEntity } from '../../../engine/contracts/game-entity';
import { type ContactWorld, shotContact, type TestedShot, tankMeshContact } from '../../../engine/library';
import type { CaveGround } from '../cave-ground';
import type { CaveSurface } from '../rock/cave-surface';

const earlier = (a: ContactHit | undefined, b: ContactHit | undefined) =>
  b && (!a || b.fraction < a.fraction) ? b : a;

/** All that a round can meet. Lists are made anew only when something was added; the dead stay in them. */
export class CaveTargets {
  private everything: GameEntity[] = [];
  /** Without the rock, which has an index of its own: for the player's rounds, and for those of creatures. */
  private forPlayer: GameEntity[] = [];
  private forCreatures: GameEntity[] = [];
  private readonly sheets: CaveSurface[] = [];
  private readonly overFloor: ContactWorld;
  private readonly rock: ContactWorld;

  constructor(
    private readonly cave: CaveGround,
    private readonly structures: readonly GameEntity[],
  ) {
    const { height } = cave;
    this.overFloor = { height, entities: [] };
    this.rock = { height, liesBelow: () => true, entities: this.sheets };
  }

  readonly all = (): readonly GameEntity[] => {
    this.catchUp();
    return this.everything;
  };

  /** With a list, only its members and the floor are asked. A creature's round meets the tank, and no creature. */
  readonly contact = (from: Vector3, to: Vector3, shot: TestedShot = {}, list?: readonly GameEntity[]) => {
    const { overFloor } = this;
    const isHostile = shot.owner === 'e';
    if (!list) this.catchUp();
    overFloor.entities = list ?? (isHostile ? this.forCreatures : this.forPlayer);
    let first = shotContact(from, to, shot, overFloor);
    if (!list) {
      this.cave.expanse.sheetsNear(from, to, 0, this.sheets);
      first = earlier(first, shotContact(from, to, shot, this.rock));
    }
    const hull = isHostile ? tankMeshContact(this.cave.player, from, to) : undefined;
    return earlier(first, hull && { ...hull, hit: 'pl' });
  };

  private catchUp(): void {
    const { structures } = this;
    const { life, expanse } = this.cave;
    let count = structures.length + life.creatures.length + expanse.surfaces.length;
    for (const { targets } of life.scenery) count += targets?.length ?? 0;
    if (count === this.everything.length) return;
    const growths = life.scenery.flatMap(({ targets = [] }) => targets);
    this.everything = [...structures, ...life.creatures, ...expanse.surfaces, ...growths];
    this.forPlayer = [...structures, ...life.creatures, ...growths];
    this.forCreatures = [...structures, ...growths];
  }
}
