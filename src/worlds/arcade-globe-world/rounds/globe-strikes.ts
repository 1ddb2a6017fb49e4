/*
 * Answers the strike rules of the library with what the globe does about them: sparks, sounds, hit
 * reports, fires and event records. The rules call these handlers with the shot and its contact,
 * and `tell` turns most of the outcomes into a `RoundEvent`. The list of rounds is not touched
 * here except through `retire`, and a cluster is merely marked for opening.
 */
import type { Vector3 } from 'three';
import { blastOf, damageScaleOf, type FirePatches, type StrikeWorld, SURFACE_STRIKES } from '../../../engine/library';
import { toTriple } from '../../../math/vectors';
import type { GlobeCombatRuntime } from '../battle/combat-runtime';
import type { GlobeHost } from '../world/collaborators';
import type { GlobeShot, RoundEvent, ShotEnd } from './globe-shot';

/**
 * `pearBursts` is writable because the steel branch of `onBurst` counts it up.
 */
interface StruckRounds {
  readonly fires: FirePatches;
  pearBursts: number;
  event(record: RoundEvent): void;
  retire(shot: GlobeShot, status: ShotEnd): void;
}

/** A fire stands so far over the ground, m. */
const FIRE_LIFT = 0.3;

/** What the globe shows, counts and writes down of a round's contacts. */
export function globeStrikes(
  host: GlobeHost,
  combat: GlobeCombatRuntime,
  rounds: StruckRounds,
): StrikeWorld<GlobeShot> {
  const { ctx, player, surface } = host;
  const { hitReport } = ctx;
  const { projectileFX: fx, explode } = combat;
  const { effects } = combat.fireAndDust;
  // `details` is spread last, so it can add fields or replace the common ones.
  const tell = (type: RoundEvent['type'], { ammo }: GlobeShot, point: Vector3, details?: object): void =>
    rounds.event({ type, ammo: ammo.id, position: toTriple(point), ...details });

  function ignite(shot: GlobeShot, point: Vector3, duration: number): void {
    const up = surface.upAt(point);
    // Where the surface height is zero or less, no fire is lit and no event is written.
    if (surface.h(up) <= 0) return;
    const place = surface.surfacePoint(up, FIRE_LIFT);
    // The shot's own damage goes in beside its ammo, as it can differ from the catalogue value
    // after a boost.
    const damageScale = damageScaleOf(shot.ammo, shot.dmg);
    rounds.fires.light(place, duration, damageScale);
    tell('fire-patch', shot, place, { duration, damageScale });
  }

  return {
    rules: SURFACE_STRIKES,
    battle: host,
    damagePlayer: ctx.damage,
    hitReport,
    chains: combat.domino,
    openCluster(shot, point) {
      // Opening removes one round and adds several, which would change the physics' list of
      // projectiles during a contact. `stepFlight` reads this mark after the step. The vector is
      // kept as it is, not copied.
      shot.openAt = point;
    },
    onEmbed(shot, point) {
      effects.sparkBurst(point, false);
      tell('embedded', shot, point, { fuse: shot.ammo.fuse });
    },
    onTankHit(shot, tank, result, point) {
      // Without a result there is nothing to count, report or record.
      if (!result) return;
      if (shot.owner === 'p') {
        ctx.hit();
        hitReport.tank(result);
      }
      const { status, damage, modules } = result;
      tell('tank-hit', shot, point, { target: tank === player ? 'player' : 'enemy', status, damage, modules });
    },
    onPierce(shot, { point, part }, through) {
      effects.sparkBurst(point, false);
      fx.impact(point, shot.ammo, shot.v);
      // A pierce without `through` is recorded as that of a tank.
      const target = through?.kind ?? 'tank';
      tell('pierce', shot, point, { count: shot.penetrations, target, part: part?.id, damage: shot.dmg });
    },
    onRicochet(shot, point, target) {
      effects.sparkBurst(point, true);
      if (target === 'rock') {
        ctx.message('РИКОШЕТ');
        hitReport.show('ricochet', 'РИКОШЕТ', 'СНАРЯД УШЁЛ В СТОРОНУ');
      }
      tell('ricochet', shot, point, { target });
    },
    onBurst(shot, { trigger, point, entity, tank }) {
      // Fuse and steel rounds leave the list here. Other triggers leave the shot in place, and
      // `stepFlight` retires it once its flight record is no longer alive.
      if (trigger === 'fuse') {
        tell('fuse', shot, point);
        rounds.retire(shot, 'fuse');
      } else if (trigger === 'steel') {
        rounds.pearBursts++;
        rounds.retire(shot, 'physical-impact');
      }
      // A burst in open ground throws no sparks; these need an entity or a tank, and rock gets its
      // own kind.
      if (entity || tank) effects.sparkBurst(point, entity?.rock === true);
      if (shot.owner === 'p' && entity?.air) ctx.hit();
      fx.impact(point, shot.ammo, shot.v);
    },
    explode(shot, burst) {
      // The blast comes first because the damage it returns belongs in the `impact` event; a fire
      // from `burn` is lit after that.
      const damage = blastOf(shot, burst, explode);
      const { point } = burst;
      tell('impact', shot, point, { radius: shot.R, damage, physical: shot.body !== undefined });
      if (shot.ammo.burn) ignite(shot, point, shot.ammo.burn);
    },
  };
}
