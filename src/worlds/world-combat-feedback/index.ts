import { type Object3D, Vector3 } from 'three';
import type { PlayerRecord } from '../../engine/contracts/player-record';
import type { TankHitResult } from '../../engine/contracts/tank-hit';
import { CombatEffects, damageSmokePoints } from '../../engine/library';
import { UP } from '../../math/axes';
import type { Point3 } from '../../math/vectors';

/** What a hit is shown with: puffs where the world has them, else one burst. */
export interface HitEffects {
  puff?(
    point: Vector3,
    velocity: Vector3,
    size: number,
    life: number,
    colour?: number,
    options?: { additive?: boolean },
  ): void;
  impact?(point: Vector3, ammo: { id: string; radius: number; color: number }, direction: Vector3): void;
}

interface CookoffBlast {
  id: string;
  source: string;
  radius: number;
  damage: number;
  playerDamage: number;
  strength: number;
}

interface CookoffAmmo {
  id: string;
  color: number;
  radius: number;
  damage: number;
  ignorePlayerDamage: true;
}

/** What the feedback asks of the further world in which the player is hit. */
export interface HitWorld {
  readonly player: PlayerRecord;
  readonly scene: Object3D;
  /** Only a sphere has to say which way is up. */
  readonly physics?: { upAt?(point: Point3): Vector3 };
  readonly combatFx: HitEffects;
  /** Made on first need, in a world whose own effects have no puffs. */
  moduleFX?: CombatEffects;
  /** The cell planet's blasts; the other worlds explode. */
  blast?(point: Vector3, options: CookoffBlast): unknown;
  explode?(point: Vector3, radius: number, damage: number, hit: undefined, ammo: CookoffAmmo): unknown;
}

const COOKOFF = { radius: 6, damage: 24 };

const point = new Vector3();
const up = new Vector3();
const drift = new Vector3();

function upAt({ physics }: HitWorld, place: Point3): Vector3 {
  return physics?.upAt ? up.copy(physics.upAt(place)) : up.set(0, 1, 0);
}

/** Smoke and flames of the tank's damaged modules: once in each step of a further world. */
export function updateModuleSmoke(world: HitWorld, dt: number): void {
  for (const { point: place, fire, size } of damageSmokePoints(world.player, dt)) {
    const velocity = drift.copy(upAt(world, place)).multiplyScalar(fire ? 2 : 1);
    const colour = fire ? 0xff8a35 : 0x777570;
    effectsOf(world).puff?.(place, velocity, size, fire ? 0.6 : 1.8, colour, { additive: fire });
  }
  world.moduleFX?.update(dt);
}

function effectsOf(world: HitWorld): HitEffects {
  if (world.combatFx.puff) return world.combatFx;
  world.moduleFX ??= new CombatEffects(world.scene, {
    surface: { upAt: (place, out = new Vector3()) => out.copy(world.physics?.upAt?.(place) ?? UP) },
  });
  return world.moduleFX;
}

/** Shows a hit on the player's tank, and lets ammunition that went off explode without hurting him twice. */
export function showHitFeedback(world: HitWorld, hit: TankHitResult | undefined): void {
  if (!hit || hit.duplicate) return;
  if (hit.point) point.fromArray(hit.point);
  else point.copy(world.player.pos);
  const direction = upAt(world, point);
  const colour = hit.status === 'ricochet' ? 0xffedb0 : 0xffa363;
  const { combatFx } = world;
  if (combatFx.puff) {
    combatFx.puff(point, drift.copy(direction).multiplyScalar(1.6), 0.22, 0.28, colour, { additive: true });
    if (hit.modules.length > 0) {
      combatFx.puff(point, drift.copy(direction).multiplyScalar(0.9), 0.34, 0.55, 0x777570);
    }
  } else {
    combatFx.impact?.(point, { id: 'buck', radius: 1.2, color: colour }, direction);
  }
  if (hit.secondaryExplosion) cookOff(world, hit.hitId);
}

function cookOff(world: HitWorld, hitId: string): void {
  if (world.blast) {
    const id = `module-cookoff-${hitId}`;
    world.blast(point, { id, source: 'module-cookoff', ...COOKOFF, playerDamage: 0, strength: 2 });
    return;
  }
  const ammo: CookoffAmmo = { id: 'module-cookoff', color: 0xff9c42, ignorePlayerDamage: true, ...COOKOFF };
  world.explode?.(point, COOKOFF.radius, COOKOFF.damage, undefined, ammo);
}
