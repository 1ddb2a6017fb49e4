import { Vector3 } from 'three';
import { throwTurret, WRECK_BLAST } from '../../combat/tank/throw-turret';
import type { BattleContext } from '../../contracts/battle-context';

type WreckContext = Pick<
  BattleContext,
  'player' | 'playerSpec' | 'explode' | 'detach' | 'random' | 'registry' | 'replay'
> & {
  readonly physics: { readonly normalTankMass: number; setNormalTankMass(mass: number): void };
};

/** The player's tank on the flat map goes up in an explosion; its turret flies off in pieces and the hull burns on. */
export function blowUpTank({
  player,
  playerSpec,
  physics,
  explode,
  detach,
  random,
  registry,
  replay,
}: WreckContext): void {
  const { pos } = player;
  const { rise, radius, damage, power } = WRECK_BLAST;
  explode(new Vector3(pos.x, pos.y + rise, pos.z), radius, damage, power);
  throwTurret(player.t, { mass: playerSpec.mass, physics, random, detach });
  // The fire goes with the hull.
  registry.hazards.push({ p: pos, t: 99, s: 2.6, hazard: false });
  replay.mark(pos, { locked: true, death: true });
}
