import { Vector3 } from 'three';
import { type LaserPulse, NuclearLaser } from '../../../../engine/library';
import type { CameraDirector } from '../../../planet-trajectory';
import type { LivingPlanet } from '../living-planet';
import { LASER_SOURCE, LASER_SPEED, type PlanetBlasts } from './blasts';
import type { PlanetTargets } from './targets';

interface LaserParts extends LivingPlanet {
  readonly targetSearch: PlanetTargets;
  readonly blasts: PlanetBlasts;
  readonly director: CameraDirector;
}

const PULSE = { strength: 18, playerDamage: 45 };

export function createPlanetLaser(parts: LaserParts): NuclearLaser {
  const { scene, ctx, clock, physics, gun, targetSearch, event } = parts;
  return new NuclearLaser(
    {
      scene,
      ctx,
      player: ctx.player,
      physics,
      launch: () => gun.peek(),
      contact(from, to) {
        const contact = targetSearch.contact(from, to);
        return (
          contact && { ...contact, mesh: typeof contact.mesh === 'string' ? { name: contact.mesh } : contact.mesh }
        );
      },
      event,
      get active() {
        return clock.active;
      },
    },
    { onPulse: (pulse) => fireNuclearPulse(parts, pulse) },
  );
}

function fireNuclearPulse({ ctx, director, blasts }: LaserParts, pulse: LaserPulse): void {
  const { id, radius, damage, hitId, normal, directContact: met } = pulse;
  const position = new Vector3(...pulse.position);
  const direction = new Vector3(...pulse.direction);
  ctx.shot();
  director.stopFollowing('laser');
  ctx.nuclearSound(position);
  director.shake(1);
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
  const record = blasts.blast(position, {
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
