import { Vector3 } from 'three';
import { toTriple } from '../../../math/vectors';
import type { GameEntity, HittablePart } from '../../contracts/game-entity';
import { embed } from './embedded-round';
import { detonate, directTank, snapshotBefore, tankOf } from './round-burst';
import { PIERCE_DAMAGE, PIERCE_ENERGY, PIERCE_SPEED, RICOCHET_LOSS } from './round-figures';
import type { ShotRecord, Tank } from './shot-record';
import type { StrikeContact, StrikeWorld } from './strike-world';

const MOST_RICOCHETS = 2;
/** A cluster round opens so far before what it has struck, so that its charges have room, m. */
const OPENING_ROOM = 0.8;

const heading = new Vector3();
const outward = new Vector3();

/** What a contact does to a round in flight and to what it has met. True when the round flies on. */
export function resolveStrike<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  contact: StrikeContact,
): boolean {
  const { hit, part, point } = contact;
  const { ammo } = shot;
  if (part && ammo?.penetration && typeof hit === 'object') return pierceParts(world, shot, point, hit, part);
  if (ammo?.fuse) embed(world, shot, contact, ammo.fuse);
  else if (ammo?.cluster)
    world.openCluster(shot, point.addScaledVector(heading.copy(shot.v).normalize(), -OPENING_ROOM));
  else return strike(world, shot, contact);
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
      bounce(shot, heading.fromArray(result.reflection), point, normal, 0.18);
      world.onRicochet(shot, point, 'tank');
      return true;
    }
    if (result?.status === 'penetration' && shot.ammo?.penetration) return pierceTank(world, shot, point, tank);
  } else if (entity?.rock && mayBounce && glancesOffRock(shot, entity, point)) {
    world.onRicochet(shot, point, 'rock');
    return true;
  }
  const before = snapshotBefore(shot, hit, part);
  const direct = entity?.air && !proximity ? entity : undefined;
  detonate(world, shot, { trigger: 'contact', point, entity, tank, direct });
  if (before) world.hitReport.resolved(before);
  return false;
}

function pierceParts<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  point: Vector3,
  entity: GameEntity,
  part: HittablePart,
): boolean {
  const { dmg, v } = shot;
  const { shape } = part;
  const before = snapshotBefore(shot, entity, part);
  shot.pierced ??= new Set();
  shot.penetrations = (shot.penetrations ?? 0) + 1;
  shot.impactRoot ??= world.chains.root();
  if (shape) {
    shot.pierced.add(shape.id);
    entity.impact?.({
      shape,
      damage: dmg,
      energy: dmg * PIERCE_ENERGY,
      speed: v.length(),
      direction: toTriple(heading.copy(v).normalize()),
      root: shot.impactRoot,
      depth: 0,
      position: toTriple(point),
    });
  }
  world.onPierce(shot, point, { entity, part });
  if (before) world.hitReport.resolved(before, { penetration: true });
  return goThrough(world, shot, point, 0.03);
}

function pierceTank<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  point: Vector3,
  tank: Tank,
): boolean {
  shot.piercedTanks ??= new Set();
  shot.piercedTanks.add(tank);
  shot.penetrations = (shot.penetrations ?? 0) + 1;
  world.onPierce(shot, point);
  return goThrough(world, shot, point, 0.04);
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
  world.onSpent(shot, point);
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
