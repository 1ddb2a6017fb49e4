import { Vector3 } from 'three';
import { type LaserPulse, NuclearLaser } from '../../../../engine/library';
import type { CellPlanet } from '../cell-planet';
import { LASER_SOURCE, LASER_SPEED } from './blasts';

const PULSE = { strength: 18, playerDamage: 45 };

export function createPlanetLaser(planet: CellPlanet): NuclearLaser {
  const { scene, ctx, player, physics } = planet;
  return new NuclearLaser(
    {
      scene,
      ctx,
      player,
      physics,
      launch: () => planet.gunnery.gun.peek(),
      contact(from, to) {
        const contact = planet.contact(from, to);
        return (
          contact && { ...contact, mesh: typeof contact.mesh === 'string' ? { name: contact.mesh } : contact.mesh }
        );
      },
      event: (event) => planet.event(event),
      get active() {
        return planet.active;
      },
    },
    { onPulse: (pulse) => fireNuclearPulse(planet, pulse) },
  );
}

export function fireNuclearPulse(planet: CellPlanet, pulse: LaserPulse): void {
  const { ctx, cameras } = planet;
  const { id, radius, damage, hitId, normal, directContact: met } = pulse;
  const position = new Vector3(...pulse.position);
  const direction = new Vector3(...pulse.direction);
  ctx.shot();
  cameras.director.stopFollowing('laser');
  ctx.nuclearSound(position);
  cameras.director.shake(1);
  const directContact = {
    part: met?.part?.toString(),
    partId: met?.partId?.toString(),
    weak: met?.weak,
    mesh: met?.meshName,
    normal: normal && new Vector3(...normal),
    direction,
    velocity: direction.clone().multiplyScalar(LASER_SPEED),
    hitId: id,
  };
  const record = planet.blast(position, {
    id,
    source: LASER_SOURCE,
    radius,
    damage,
    directId: hitId,
    directContact,
    ...PULSE,
  });
  if (record && record.affected.length > 0) ctx.hit();
}
