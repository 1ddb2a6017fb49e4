import { Vector3 } from 'three';
import { toTriple } from '../../../math/vectors';
import type { GameEntity } from '../../contracts/game-entity';
import { embed } from './embedded-round';
import { detonate, directTank, snapshotBefore, tankOf } from './round-burst';
import { PIERCE_DAMAGE, PIERCE_ENERGY, PIERCE_SPEED, RICOCHET_LOSS } from './round-figures';
import type { ShotRecord, Tank } from './shot-record';
import type { StrikeContact, StrikeWorld } from './strike-world';

const MOST_RICOCHETS = 2;
/** A round that has gone through a tank flies on so far behind the armour, m. */
const TANK_CLEARANCE = 0.04;

const heading = new Vector3();
const outward = new Vector3();

/** What a contact does to a round in flight and to what it has met. True when the round flies on. */
export function resolveStrike<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  contact: StrikeContact,
): boolean {
  const { hit, point } = contact;
  const { ammo } = shot;
  const { isPierced, explodesWhenSpent, clearance } = world.rules;
  world.onContact?.(shot, contact);
  if (ammo?.penetration && typeof hit === 'object' && isPierced(hit, contact)) {
    const count = pierce(world, shot, hit, contact);
    if (count < ammo.penetration || !explodesWhenSpent) return goThrough(world, shot, point, clearance.pierced);
  }
  if (ammo?.fuse) embed(world, shot, contact, ammo.fuse);
  else if (ammo?.cluster) {
    world.openCluster(shot, point.addScaledVector(heading.copy(shot.v).normalize(), -clearance.opening));
  } else return strike(world, shot, contact);
  return false;
}

/** The round has met something that neither lets it through by itself nor holds it. */
function strike<Shot extends ShotRecord>(world: StrikeWorld<Shot>, shot: Shot, contact: StrikeContact): boolean {
  const { hit, part, point, normal, proximity } = contact;
  const tank = tankOf(world, hit);
  const entity = typeof hit === 'object' ? hit : undefined;
  const mayBounce = (shot.ric ?? 0) < MOST_RICOCHETS;
  if (tank) {
    const result = directTank(world, shot, tank, { point, normal, direction: shot.v }, 'contact');
    if (result?.status === 'ricochet' && mayBounce && result.reflection && normal) {
      bounce(shot, heading.fromArray(result.reflection), point, normal, world.rules.clearance.ricochet);
      world.onRicochet?.(shot, point, 'tank');
      return true;
    }
    if (result?.status === 'penetration' && shot.ammo?.penetration) return pierceTank(world, shot, contact, tank);
  } else if (entity?.rock && mayBounce && glancesOffRock(shot, entity, point)) {
    world.onRicochet?.(shot, point, 'rock');
    return true;
  }
  const before = snapshotBefore(world, shot, hit, part);
  const direct = entity?.air && !proximity ? entity : undefined;
  detonate(world, shot, { trigger: 'contact', point, contact, entity, tank, direct });
  if (before) world.hitReport.resolved(before);
  return false;
}

/** Goes through a part of a structure, or through a creature. Returns how many things the round has pierced so far. */
function pierce<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  target: GameEntity,
  contact: StrikeContact,
): number {
  const { dmg, v } = shot;
  const { part, point } = contact;
  const before = snapshotBefore(world, shot, target, part);
  const count = (shot.penetrations ?? 0) + 1;
  shot.penetrations = count;
  if (part?.shape && target.impact) {
    const { shape } = part;
    shot.pierced ??= new Set();
    shot.pierced.add(shape.id);
    shot.impactRoot ??= world.chains?.root();
    target.impact({
      shape,
      damage: dmg,
      energy: dmg * PIERCE_ENERGY,
      speed: v.length(),
      direction: toTriple(heading.copy(v).normalize()),
      root: shot.impactRoot,
      depth: 0,
      position: toTriple(point),
    });
  } else {
    shot.hitEntities ??= new Set();
    shot.hitEntities.add(target);
    target.hit?.(dmg, point, { ...contact, penetration: true });
  }
  world.onPierce(shot, contact, target);
  if (before) world.hitReport.resolved(before, { penetration: true });
  return count;
}

function pierceTank<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  contact: StrikeContact,
  tank: Tank,
): boolean {
  shot.hitEntities ??= new Set();
  shot.hitEntities.add(tank);
  shot.penetrations = (shot.penetrations ?? 0) + 1;
  world.onPierce(shot, contact);
  return goThrough(world, shot, contact.point, TANK_CLEARANCE);
}

/** Sends a round on, weaker, behind what it went through; it is spent at the last one. */
function goThrough<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  point: Vector3,
  clearance: number,
): boolean {
  shot.p.copy(point).addScaledVector(heading.copy(shot.v).normalize(), clearance);
  shot.dmg *= PIERCE_DAMAGE;
  shot.v.multiplyScalar(PIERCE_SPEED);
  if ((shot.penetrations ?? 0) < (shot.ammo?.penetration ?? 0)) return true;
  world.onSpent?.(shot, point);
  return false;
}

/** Small rounds at a grazing angle skip off boulders. */
function glancesOffRock(shot: ShotRecord, rock: GameEntity, point: Vector3): boolean {
  if (shot.R >= 20 || shot.ammo?.id === 'clusterlet' || shot.v.length() <= 18) return false;
  outward.subVectors(point, rock.pos).normalize();
  const steepness = -heading.copy(shot.v).normalize().dot(outward);
  if (steepness <= 0 || steepness >= 0.38) return false;
  bounce(shot, heading.reflect(outward), point, outward, 0.8);
  return true;
}

function bounce(shot: ShotRecord, direction: Vector3, point: Vector3, off: Vector3, clearance: number): void {
  const speed = shot.v.length() * RICOCHET_LOSS;
  shot.v.copy(direction).multiplyScalar(speed);
  shot.p.copy(point).addScaledVector(off, clearance);
  shot.ric = (shot.ric ?? 0) + 1;
  shot.dmg *= RICOCHET_LOSS;
}
