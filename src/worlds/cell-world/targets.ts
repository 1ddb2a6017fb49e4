/*
 * Keeps the entities that are still alive and tests a round's path against them and the ground.
 * Both functions are arrow fields, so they can be passed on without losing their object.
 */
import type { Vector3 } from 'three';
import type { ContactHit, GameEntity } from '../../engine/contracts/game-entity';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import { shotContact, type TestedShot } from '../../engine/library';

const isAlive = ({ alive }: GameEntity) => alive;

/** What rounds can meet. Nothing is born here, so one list serves until something dies. */
export class Targets {
  private readonly tested: { height: HeightAt; entities: readonly GameEntity[] };

  constructor(
    private living: readonly GameEntity[],
    height: HeightAt,
  ) {
    this.tested = { height, entities: living };
  }

  /**
   * The same array comes back until something has died; then a new one replaces it, and a loop
   * over the old one is not disturbed.
   */
  readonly list = (): readonly GameEntity[] => {
    if (!this.living.every(isAlive)) this.living = this.living.filter(isAlive);
    return this.living;
  };

  /**
   * One object is reused for each test, so only its entities change. A list given as `among` is
   * taken as it is, without dropping the dead.
   */
  readonly contact = (from: Vector3, to: Vector3, shot: TestedShot, among = this.list()): ContactHit | undefined => {
    this.tested.entities = among;
    return shotContact(from, to, shot, this.tested);
  };
}
