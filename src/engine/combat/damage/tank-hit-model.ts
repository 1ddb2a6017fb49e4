import { Box3, Matrix3, Ray, Vector3 } from 'three';
import { ARMOUR_BY_MODEL, MODULE_BOXES, SHELL_PENETRATION, type ShellPenetration } from '../../../catalogues/armour';
import { clamp } from '../../../math/scalars';
import { copyPoint, toTriple } from '../../../math/vectors';
import type {
  ArmourZone,
  CombatTank,
  TankCombat,
  TankHitInput,
  TankHitResult,
  TankModule,
} from '../../contracts/tank-hit';
import { combatState, rigOf } from './tank-combat';

/** A hit as the tank sees it: to the side, up and forward; the point in metres, the rest unit vectors. */
interface FrameHit {
  point: Vector3;
  direction: Vector3;
  normal: Vector3;
}

const RICOCHET_SPEED = 18; // m/s: slower rounds have no bounce in them
const COOKOFF = { radius: 6, damage: 24 };

const up = new Vector3(0, 1, 0);
const forward = new Vector3();
const lateral = new Vector3();
const tip = new Vector3();
const toLocal = new Matrix3();
const ray = new Ray();
const box = new Box3();
const entry = new Vector3();

function inFrame(local: Vector3): Vector3 {
  return new Vector3(local.dot(lateral), local.y, local.dot(forward));
}

/** Takes a hit from the world into the tank's frame. */
export function toTankFrame(
  tank: CombatTank,
  combat: TankCombat,
  point: Vector3,
  direction: Vector3,
  normal: Vector3,
): FrameHit | undefined {
  const group = rigOf(tank)?.g;
  if (!group) return undefined;
  group.updateWorldMatrix(true, true);
  forward.fromArray(combat.forward);
  lateral.crossVectors(up, forward).normalize();

  const localPoint = group.worldToLocal(point.clone());
  const localDirection = group.worldToLocal(tip.addVectors(point, direction)).sub(localPoint).normalize();
  const frameDirection = inFrame(localDirection);
  const localNormal = tip.copy(normal).applyMatrix3(toLocal.setFromMatrix4(group.matrixWorld).transpose()).normalize();
  return { point: inFrame(localPoint), direction: frameDirection, normal: inFrame(localNormal) };
}

/** The first module behind the armour within a depth in m. */
export function findModuleHit(
  combat: TankCombat,
  { point, direction }: FrameHit,
  depth: number,
): { name: TankModule; distance: number } | undefined {
  ray.set(point, direction).recast(0.015);
  let nearest: { name: TankModule; distance: number } | undefined;
  for (const { module, x, y, z } of MODULE_BOXES[combat.model]) {
    box.min.set(x[0], y[0], z[0]);
    box.max.set(x[1], y[1], z[1]);
    if (!box.containsPoint(ray.origin) && !ray.intersectBox(box, entry)) continue;
    const distance = box.containsPoint(ray.origin) ? 0 : ray.origin.distanceTo(entry);
    if (distance <= depth && distance < (nearest?.distance ?? Number.POSITIVE_INFINITY)) {
      nearest = { name: module, distance };
    }
  }
  return nearest;
}

function zoneOf(normal: Vector3): ArmourZone {
  if (Math.abs(normal.y) > 0.68) return 'roof';
  if (normal.z > 0.42) return 'front';
  return normal.z < -0.42 ? 'rear' : 'side';
}

function shellOf(ammo: TankHitInput['ammo']): ShellPenetration {
  const id = typeof ammo === 'string' ? ammo : ammo?.id;
  return id && Object.hasOwn(SHELL_PENETRATION, id)
    ? SHELL_PENETRATION[id as keyof typeof SHELL_PENETRATION]
    : SHELL_PENETRATION.ap;
}

function speedOf({ velocity, speed, ammo }: TankHitInput): number {
  if (velocity) return copyPoint(velocity, tip).length();
  return speed ?? (typeof ammo === 'object' ? ammo.velocity : undefined) ?? 60;
}

/** Sets the result of a round that meets the armour; false when the hit lacks what that takes. */
function resolveArmour(tank: CombatTank, combat: TankCombat, input: TankHitInput, result: TankHitResult): boolean {
  const travel = input.direction ?? input.velocity;
  if (!input.point || !input.normal || !travel) return false;
  const point = copyPoint(input.point, new Vector3());
  const normal = copyPoint(input.normal, new Vector3()).normalize();
  const direction = copyPoint(travel, new Vector3()).normalize();
  if (normal.lengthSq() === 0 || direction.lengthSq() === 0) return false;
  const hit = toTankFrame(tank, combat, point, direction, normal);
  if (!hit) return false;

  const shell = shellOf(input.ammo);
  const speed = speedOf(input);
  const incidence = clamp(Math.abs(direction.dot(normal)), 0, 1);
  const zone = zoneOf(hit.normal);
  const penetration = shell.penetration * (shell.ricochet > 0 ? clamp(speed / 65, 0.78, 1.22) : 1);
  const armor = ARMOUR_BY_MODEL[combat.model][zone];
  // A slanted plate is thicker along the round's path.
  const effective = armor / Math.max(0.12, incidence) ** 0.85;
  Object.assign(result, {
    zone,
    angle: Math.round((Math.acos(incidence) * 180) / Math.PI),
    armor,
    effectiveArmor: Math.round(effective),
    penetration: Math.round(penetration),
    normal: toTriple(normal),
    point: toTriple(point),
  });

  if (shell.ricochet > 0 && incidence < shell.ricochet && speed > RICOCHET_SPEED) {
    result.status = 'ricochet';
    result.damage = 0;
    result.reflection = toTriple(direction.reflect(normal));
  } else if (penetration < effective) {
    result.status = 'blocked';
    result.damage *= shell.blocked;
  } else {
    const excess = (penetration - effective) / penetration;
    const incoming = result.damage;
    result.status = 'penetration';
    result.damage = incoming * clamp(0.72 + 0.34 * excess, 0.72, 1.06);
    hurtModule(combat, findModuleHit(combat, hit, clamp(2 + 7 * excess, 2, 8))?.name, incoming, result);
  }
  return true;
}

function hurtModule(combat: TankCombat, name: TankModule | undefined, incoming: number, result: TankHitResult): void {
  if (!name) return;
  const before = combat.modules[name];
  const after = Math.max(0, before - clamp(24 + 0.54 * incoming, 18, 85));
  combat.modules[name] = after;
  result.modules.push({ name, before, after });
  if (name !== 'ammo' || after > 25 || combat.ammoCookoff) return;
  combat.ammoCookoff = true;
  result.damage += COOKOFF.damage;
  result.secondaryExplosion = { ...COOKOFF };
}

/** What a hit does to a tank. Changes its combat record alone: taking the hit points is up to the tank. */
export function resolveTankHit(tank: CombatTank, input: TankHitInput): TankHitResult {
  const combat = combatState(tank);
  const hitId = input.hitId ?? `local:${++combat.serial}`;
  const source = input.source ?? 'environment';
  if (input.replay || combat.seen.has(hitId)) {
    return { duplicate: true, hitId, damage: 0, status: 'duplicate', modules: [], source };
  }
  // Ids made up here never come back.
  if (input.hitId !== undefined) combat.seen.add(hitId);

  const damage = Math.max(0, Number(input.damage) || 0);
  const result: TankHitResult = { duplicate: false, hitId, damage, status: 'damage', modules: [], source };
  if (source === 'direct' && !resolveArmour(tank, combat, input, result)) result.missingContact = true;

  combat.repair = 0;
  combat.lastHit = {
    ...result,
    secondaryExplosion: result.secondaryExplosion && { ...result.secondaryExplosion },
  };
  return result;
}
