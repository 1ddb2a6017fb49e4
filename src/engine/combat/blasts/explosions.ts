import { Body } from 'cannon-es';
import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import { toTriple } from '../../../math/vectors';
import type { BattleContext } from '../../contracts/battle-context';
import type { DebrisItem } from '../../contracts/debris';
import type { ExplosionEffect } from '../../contracts/effects';
import type { BlastTarget, ExposureMap, GameEntity } from '../../contracts/game-entity';
import type { BlastAmmo, Explode } from '../../contracts/structure-context';
import type { PlayerDamage } from '../damage/player-damage';
import { isEnemyTank } from '../damage/tank-combat';
import type { DebrisPool } from '../debris/debris-pool';
import type { DebrisRelease } from '../debris/detach-debris';
import type { ChainImpacts } from './chain-impacts';
import { ExplosionQueue } from './explosion-queue';

export interface ExplosionContext {
  battle: Pick<BattleContext, 'physics' | 'registry' | 'player' | 'run' | 'replay' | 'sound' | 'effects' | 'journal'>;
  debris: DebrisPool;
  release: DebrisRelease;
  chains: ChainImpacts;
  playerDamage: PlayerDamage;
  explosionEffect: ExplosionEffect;
  /** False while an operation waits for its start or has ended: its last pictures stay. */
  isActionOn(): boolean;
}

const DEBRIS_PUSH = 1.3 * 480;
const BODY_PUSH = 2600;
const PUSH_REACH = 1.5;
const REPLAY_REACH = 150; // m

const trackPoint = new Vector3();

/** Everything that blows up on the flat map, whatever the cause. */
export class Explosions {
  readonly queue: ExplosionQueue;
  private serial = 0;
  private readonly near: GameEntity[] = [];
  private readonly inReach: GameEntity[] = [];

  constructor(private readonly ctx: ExplosionContext) {
    this.queue = new ExplosionQueue(
      ({ pos, R, dmg, pw, ammo }) => this.runExplosion(new Vector3(pos.x, pos.y, pos.z), R, dmg, pw, ammo),
      {
        onError: (error, { pos, R }) =>
          ctx.battle.journal.record('explosion-error', error, { position: toTriple(pos), radius: R }),
      },
    );
  }

  readonly explode: Explode = (centre, R, dmg, pw = 1, spec = {}) => {
    const ammo = { ...spec, blastId: spec.blastId ?? `surface-blast:${++this.serial}` };
    return this.queue.enqueue({ pos: { x: centre.x, y: centre.y, z: centre.z }, R, dmg, pw, ammo });
  };

  /** Whatever the explosion breaks off belongs to a chain of its own. */
  private runExplosion(centre: Vector3, R: number, dmg: number, pw: number, ammo: BlastAmmo): void {
    const { release, chains } = this.ctx;
    const before = release.debrisCause;
    release.debrisCause = { root: chains.root(), depth: 0, source: 'ОБЛОМОК ВЗРЫВА' };
    try {
      this.applyExplosion(centre, R, dmg, pw, ammo);
    } finally {
      release.debrisCause = before;
    }
  }

  private applyExplosion(centre: Vector3, R: number, dmg: number, pw: number, ammo: BlastAmmo): void {
    const { battle, explosionEffect } = this.ctx;
    const { physics, player } = battle;
    physics.regions.ensure(centre, R + 15);
    this.collectEntities(centre, R);
    const targets: BlastTarget[] = [];
    for (const entity of this.inReach) addEntityTargets(entity, centre, R, targets);
    const tank = physics.tank;
    if (tank) targets.push({ key: player, position: tank.position, body: tank, extent: 1.8 });
    const pushed = this.addLooseTargets(centre, R, targets);
    const exposures = physics.blastExposures(centre, targets);

    explosionEffect(centre, R, ammo);
    this.tellTheWorld(centre, R, ammo);
    for (const entity of this.inReach) if (entity.alive) this.hurt(entity, centre, R, dmg, ammo, exposures);
    for (const item of pushed.debris) {
      if (item.body) physics.blast(item.body, centre, PUSH_REACH * R, R * DEBRIS_PUSH * pw, exposures.get(item) ?? 1);
    }
    for (const body of pushed.bodies) {
      if (body.world !== physics.world) continue;
      physics.blast(body, centre, PUSH_REACH * R, R * BODY_PUSH * pw, exposures.get(body) ?? 1);
    }
    if (tank) physics.blast(tank, centre, PUSH_REACH * R, R * BODY_PUSH * pw, exposures.get(player) ?? 1);
    this.hurtPlayer(centre, R, dmg, ammo, exposures.get(player) ?? 1);
  }

  private collectEntities(centre: Vector3, R: number): void {
    const { inReach, near } = this;
    inReach.length = 0;
    for (const entity of this.ctx.battle.registry.near(centre, R, near)) {
      if (entity.alive && entity.pos.distanceTo(centre) <= R + entity.radius) inReach.push(entity);
    }
  }

  /** Debris and whatever else lies loose near the centre. */
  private addLooseTargets(
    centre: Vector3,
    R: number,
    targets: BlastTarget[],
  ): { debris: DebrisItem[]; bodies: Body[] } {
    const { battle, debris } = this.ctx;
    const reach = PUSH_REACH * R;
    const taken = new Set<Body | undefined>();
    for (const { body } of targets) taken.add(body);
    const pushed: { debris: DebrisItem[]; bodies: Body[] } = { debris: [], bodies: [] };
    for (const item of debris.items) {
      if (!item.body || item.m.position.distanceTo(centre) > reach) continue;
      taken.add(item.body);
      pushed.debris.push(item);
      targets.push({ key: item, position: item.m.position, body: item.body, extent: 0.7 });
    }
    for (const body of battle.physics.world.bodies) {
      if (body.type !== Body.DYNAMIC || body.mass <= 0 || taken.has(body)) continue;
      if (battle.physics.pointActors?.has(body) || centre.distanceTo(body.position) > reach) continue;
      pushed.bodies.push(body);
      targets.push({ key: body, position: body.position, body, extent: 2 });
    }
    return pushed;
  }

  private tellTheWorld(centre: Vector3, R: number, ammo: BlastAmmo): void {
    const { battle, isActionOn } = this.ctx;
    const { run, replay, player, sound, effects } = battle;
    const away = centre.distanceTo(player.pos);
    const isRunning = run.started && !run.paused;
    if (isRunning && (R >= 12 || ammo.id) && away <= REPLAY_REACH && isActionOn()) replay.mark(centre);
    sound.boom(away, clamp(R / 26, 0.2, 1.4));
    effects.addShake(clamp(0.06 * R, 0.1, 1.5) * clamp(1 - away / 150, 0, 1) * 2.2);
  }

  private hurt(
    entity: GameEntity,
    centre: Vector3,
    R: number,
    dmg: number,
    ammo: BlastAmmo,
    exposures: ExposureMap,
  ): void {
    if (entity === ammo.combatDirect) return;
    const exposure = exposures.get(entity) ?? 1;
    try {
      if (entity === ammo.direct && entity.air && entity.hitDamage) entity.hitDamage(dmg);
      else if (isEnemyTank(entity)) {
        const away = entity.pos.distanceTo(centre);
        if (away >= R) return;
        const amount = dmg * (1 - away / R) * 1.15 * exposure;
        entity.damage?.(amount, { source: 'blast', hitId: ammo.blastId, ammo: { id: ammo.id } });
      } else if (entity.blastTargets) entity.blast?.(centre, R, dmg, exposures);
      else entity.blast?.(centre, R, dmg * exposure);
    } catch (error) {
      const name = entity.kind ?? entity.constructor.name;
      this.ctx.battle.journal.record('destruction-error', error, { entity: name });
    }
  }

  private hurtPlayer(centre: Vector3, R: number, dmg: number, ammo: BlastAmmo, exposure: number): void {
    const { battle, playerDamage } = this.ctx;
    const { player, physics } = battle;
    const away = player.pos.distanceTo(centre);
    if (!player.alive || player === ammo.combatDirect || away >= 1.1 * R) return;
    const amount = dmg * (1 - away / (1.1 * R)) * 0.55 * exposure;
    player.damage(amount, 'ВЗРЫВ', { source: 'blast', hitId: ammo.blastId, ammo: { id: ammo.id } });
    if (amount <= 12 || !physics.tank) return;
    // The track on the side of the explosion takes it.
    const { position } = physics.tank;
    trackPoint
      .subVectors(centre, position)
      .setLength(2.1)
      .add(position)
      .setY(position.y - 1);
    playerDamage.playerTrackImpact(trackPoint, amount);
  }
}

function addEntityTargets(entity: GameEntity, centre: Vector3, R: number, targets: BlastTarget[]): void {
  if (entity.blastTargets) targets.push(...entity.blastTargets(centre, R));
  else {
    const extent = Math.min(2, 0.5 * (entity.hitR || 1));
    targets.push({ key: entity, position: entity.pos, body: entity.body, extent });
  }
}
