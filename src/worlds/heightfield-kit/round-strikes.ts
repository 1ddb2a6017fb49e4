import { Vector3 } from 'three';
import type { ShotEffects } from '../../engine/contracts/effects';
import type { ContactHit, GameEntity } from '../../engine/contracts/game-entity';
import type { HitSnapshot } from '../../engine/contracts/hit-snapshot';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import { hitSnapshot, PIERCE_DAMAGE, PIERCE_ENERGY, PIERCE_SPEED, RICOCHET_LOSS } from '../../engine/library';
import { toTriple } from '../../math/vectors';
import type { Fires } from './fires';
import type { Explode, Round, RoundRules } from './round';

export interface StrikeParts {
  ctx: Pick<HeightfieldWorldContext, 'hitReport'>;
  effects: ShotEffects;
  fires: Pick<Fires, 'light'>;
  explode: Explode;
}

/** A round that glanced off starts again this far from the armour, m. */
const RICOCHET_CLEARANCE = 0.04;

const heading = new Vector3();

/** What a round does to the thing that it has met. */
export class RoundStrikes {
  constructor(
    private readonly parts: StrikeParts,
    private readonly rules: RoundRules,
  ) {}

  /** True when the round flies on behind the target; false when it is spent. */
  pierce(round: Round, target: GameEntity, contact: ContactHit): boolean {
    const { ctx, effects } = this.parts;
    const { ammo, v } = round;
    const { point, part } = contact;
    const before = this.snapshot(round, contact);
    if (part?.shape && target.impact) {
      round.skip.add(part.shape.id);
      target.impact({
        shape: part.shape,
        damage: ammo.damage,
        energy: ammo.damage * PIERCE_ENERGY,
        speed: v.length(),
        direction: toTriple(heading.copy(v).normalize()),
        position: toTriple(point),
        depth: 0,
      });
    } else {
      round.hitEntities.add(target);
      target.hit?.(ammo.damage, point, { ...contact, penetration: true });
    }
    if (before) ctx.hitReport.resolved(before, { penetration: true });
    effects.impact(point, ammo, v);
    if (++round.penetrations >= (ammo.penetration ?? 0)) return false;
    this.sendOn(round, point, this.rules.pierceClearance);
    ammo.damage *= PIERCE_DAMAGE;
    v.multiplyScalar(PIERCE_SPEED);
    return true;
  }

  /** An enemy's round meets the player's armour; true when it glances off and flies on. */
  glancesOffTank(round: Round, contact: ContactHit): boolean {
    const result = this.rules.strikeTank?.(round, contact);
    if (result?.status !== 'ricochet' || !result.reflection) return false;
    const speed = round.v.length() * RICOCHET_LOSS;
    round.v.fromArray(result.reflection).multiplyScalar(speed);
    this.sendOn(round, contact.point, RICOCHET_CLEARANCE);
    round.ammo.damage *= RICOCHET_LOSS;
    return true;
  }

  burst(round: Round, contact: ContactHit): void {
    const { ctx, fires, explode } = this.parts;
    const { ammo } = round;
    const { hit, point } = contact;
    const before = this.snapshot(round, contact);
    explode(point, ammo.radius, ammo.damage, hit, hit === 'pl' ? { ...ammo, ignorePlayerDamage: true } : ammo, contact);
    if (before) ctx.hitReport.resolved(before);
    if (ammo.burn && round.owner === 'player') fires.light(point, ammo.burn);
  }

  /** The delayed fuse has burnt down. */
  burstStuck({ p, ammo, fuseContact }: Round): void {
    const contact = this.rules.fuseHitsDirectly ? fuseContact : undefined;
    this.parts.explode(p, ammo.radius, ammo.damage, contact?.hit, ammo, contact);
  }

  private sendOn({ p, v }: Round, point: Vector3, clearance: number): void {
    p.copy(point).addScaledVector(heading.copy(v).normalize(), clearance);
  }

  private snapshot(round: Round, { hit, part }: ContactHit): HitSnapshot | undefined {
    const isReported = round.owner === 'player' && typeof hit === 'object' && this.rules.isReported(hit, round);
    return isReported ? hitSnapshot(hit, part) : undefined;
  }
}
