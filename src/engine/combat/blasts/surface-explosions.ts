import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import { toTriple } from '../../../math/vectors';
import type { BattleContext } from '../../contracts/battle-context';
import type { ExplosionEffect } from '../../contracts/effects';
import type { PlayerDamage } from '../damage/player-damage';
import { blastShake, type ExplosionContext, Explosions } from './explosions';

interface SurfaceExplosionParts extends Pick<ExplosionContext, 'debris' | 'release' | 'chains'> {
  battle: Pick<BattleContext, 'physics' | 'registry' | 'player' | 'run' | 'replay' | 'sound' | 'effects' | 'journal'>;
  playerDamage: PlayerDamage;
  explosionEffect: ExplosionEffect;
  /** False while an operation waits for its start or has ended: its last visuals stay. */
  isActionOn(): boolean;
}

const REPLAY_REACH = 150; // m

const trackPoint = new Vector3();

/** Everything that blows up on the flat map, whatever the cause. */
export function createSurfaceExplosions(parts: SurfaceExplosionParts): Explosions {
  const { battle, playerDamage, explosionEffect, isActionOn } = parts;
  return new Explosions({
    ...parts,
    name: 'surface-blast',
    near(centre, R, out) {
      battle.physics.regions.ensure(centre, R + 15);
      return battle.registry.near(centre, R, out);
    },
    show(centre, R, ammo) {
      const { run, replay, player, sound, effects } = battle;
      explosionEffect(centre, R, ammo);
      const away = centre.distanceTo(player.pos);
      const isRunning = run.started && !run.paused;
      if (isRunning && (R >= 12 || ammo.id) && away <= REPLAY_REACH && isActionOn()) replay.mark(centre);
      sound.boom(away, clamp(R / 26, 0.2, 1.4));
      effects.addShake(blastShake(R, away));
    },
    hurtPlayer(amount, hit, centre) {
      const { player, physics } = battle;
      player.damage(amount, 'ВЗРЫВ', hit);
      if (amount <= 12 || !physics.tank) return;
      // The track on the side of the explosion takes it.
      const { position } = physics.tank;
      trackPoint
        .subVectors(centre, position)
        .setLength(2.1)
        .add(position)
        .setY(position.y - 1);
      playerDamage.playerTrackImpact(trackPoint, amount);
    },
    onError: (error, { pos, R }) =>
      battle.journal.record('explosion-error', error, { position: toTriple(pos), radius: R }),
    onTargetError: (error, entity) =>
      battle.journal.record('destruction-error', error, { entity: entity.kind ?? entity.constructor.name }),
  });
}
