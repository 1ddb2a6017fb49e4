import { Vector3 } from 'three';
import type { BattleContext } from '../../contracts/battle-context';

type WreckContext = Pick<
  BattleContext,
  'player' | 'playerSpec' | 'explode' | 'detach' | 'random' | 'registry' | 'replay'
> & {
  readonly physics: { readonly normalTankMass: number; setNormalTankMass(mass: number): void };
};

const velocity = new Vector3();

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
  const { pos, t: rig } = player;
  explode(new Vector3(pos.x, pos.y + 1.5, pos.z), 30, 10, 1.4);
  const fragments = rig.fragmentMeshes(rig.turret);
  if (rig.source === 'blender-glb') {
    const lost = fragments.reduce((sum, mesh) => sum + (mesh.userData.debrisMass ?? 0), 0);
    physics.setNormalTankMass(Math.max(0.2 * playerSpec.mass, physics.normalTankMass - lost));
  }
  for (const mesh of fragments) {
    velocity.set(random.range(-7, 7), random.range(10, 18), random.range(-7, 7));
    detach(mesh, velocity, 9);
  }
  registry.hazards.push({ p: pos.clone(), t: 99, s: 2.6, hazard: false });
  replay.mark(pos, { locked: true });
}
