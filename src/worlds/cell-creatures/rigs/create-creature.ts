/*
 * Maps each creature kind to its rig class and constructs the one asked for.
 */
import type { CellCreatureKind } from './creature-rig';
import { DrillerRig } from './driller-rig';
import { GuardRig } from './guard-rig';
import { MacrophageRig } from './macrophage-rig';

export interface RigsByKind {
  driller: DrillerRig;
  macrophage: MacrophageRig;
  guard: GuardRig;
}

/**
 * The mapped type makes the compiler demand a matching class for each kind.
 */
const RIGS: { [Kind in CellCreatureKind]: new () => RigsByKind[Kind] } = {
  driller: DrillerRig,
  macrophage: MacrophageRig,
  guard: GuardRig,
};

/** A new rig in its rest pose. */
export function createCellCreature<Kind extends CellCreatureKind>(kind: Kind): RigsByKind[Kind] {
  // `hasOwn` also refuses inherited names such as "toString", which a plain lookup would find.
  if (!Object.hasOwn(RIGS, kind)) throw new Error(`Unknown cell creature: ${kind}`);
  return new RIGS[kind]();
}
