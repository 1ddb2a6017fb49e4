import { Vector3 } from 'three';
import type { BlastTarget, ExposureMap } from '../../../engine/contracts/game-entity';
import type { DestructibleStructure } from '../../../engine/library';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import type { Explode } from '../../heightfield-kit';
import type { CaveGround } from '../cave-ground';
import type { CaveCreature } from '../cave-life';

/** Static bodies this far beyond a blast may shield something, m. */
const SHIELD_MARGIN = 10;
/** Of the damage, at the blast's very edge. */
const LEAST_SHARE = 0.15;
const PLAYER = { reach: 3, share: 0.25, height: 2 }; // m, of the damage, m
/** Impulse on debris for each metre of radius, N·s. */
const PUSH = 600;

const centre = new Vector3();

const raised = ({ x, y, z }: Point3, height: number): Point3 => ({ x, y: y + height, z });

/** The cave's explosions apply at once. One may set off another while it runs, so all its lists are its own. */
export function createExplode(cave: CaveGround, structuresInAll: readonly DestructibleStructure[]): Explode {
  const { ctx, physics, life, fragments, craters, effects } = cave;
  const { player } = ctx;

  return (where, radius, damage, hit, ammo) => {
    const point = where.clone();
    physics.regions.ensure(point, radius + SHIELD_MARGIN);
    const structures = structuresInAll.filter((it) => it.alive && areCloserThan(it.pos, point, it.radius + radius));
    // Legs and wings reach far beyond a creature's radius.
    const creatures = life.creatures.filter(
      (it) => it.alive && (it === hit || areCloserThan(it.pos, point, it.radius + radius)),
    );
    const debris = fragments.items.filter(({ body }) => body && areCloserThan(body.position, point, radius));
    const isPlayerReached = !ammo?.ignorePlayerDamage && areCloserThan(player.pos, point, radius + PLAYER.reach);

    // Before anything breaks, and in one call: what may stand in the way is gathered once.
    const targets: BlastTarget[] = structures.flatMap((structure) => structure.blastTargets(point, radius));
    for (const key of creatures) targets.push({ key, position: raised(key.pos, 3), body: key.body });
    if (isPlayerReached) targets.push({ key: player, position: raised(player.pos, PLAYER.height), body: physics.tank });
    for (const key of debris) targets.push({ key, position: key.m.position, body: key.body });
    const exposures = physics.blastExposures(point, targets);

    effects.blast(point, radius, ammo);
    ctx.boom(point, radius);
    for (const scenery of life.scenery) scenery.blast?.(point, radius, damage, hit);
    if (ammo?.crater) craters.crater(point, radius, ammo.crater);
    for (const creature of creatures) {
      const share = creature === hit ? 1 : shareOf(creature, point, radius, exposures);
      if (share > 0) creature.hit(damage * share, point);
    }
    for (const structure of structures) structure.blast(point, radius, damage, exposures);
    if (isPlayerReached) {
      const nearness = 1 - player.pos.distanceTo(point) / (radius + PLAYER.reach);
      ctx.damage(damage * PLAYER.share * nearness * (exposures.get(player) ?? 1), 'ВЗРЫВ', { source: 'environment' });
    }
    for (const item of debris)
      if (item.body) physics.blast(item.body, point, radius, PUSH * radius, exposures.get(item));
  };
}

function shareOf(creature: CaveCreature, point: Vector3, radius: number, exposures: ExposureMap): number {
  centre.copy(raised(creature.pos, creature.species.blastHeight));
  const nearness = 1 - centre.distanceTo(point) / (radius + creature.radius);
  return nearness > 0 ? Math.max(LEAST_SHARE, nearness) * (exposures.get(creature) ?? 1) : 0;
}
