import { Vector3 } from 'three';
import type { AmmoId } from '../../../src/catalogues/ids';
import { Airlift } from '../../../src/engine/library';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { clamp } from '../../../src/math/scalars';
import { ArcadeGlobeWorld } from '../../../src/worlds/arcade-globe-world';
import type { SurfaceApocalypse } from '../../../src/worlds/surface-apocalypse';
import type { ApocalypseBoss } from '../../../src/worlds/surface-apocalypse/boss/apocalypse-boss';
import { CYCLE } from '../../../src/worlds/surface-apocalypse/boss/boss-clocks';
import { Driver, distance } from './flat-map/driver';

/** He begins to charge the laser so long before the roar, and at the latest so long after it, s. */
const LASER = { before: 3, after: -0.8 };
/** From this share of its charge on he points it. */
const POINTED = 0.95;
/** From the shot to the hit, s. */
const FLIGHT_TIME = 1;
/** Of the stick. */
const CIRCLING = 0.4;
/** From the summit, m: nearer or farther than this, few of his shells tell. */
const FIRING_RANGE = { from: 150, to: 260 };
/** So long before the roar he keeps the gun loaded for the needle, s. */
const HOLDS_FIRE = 1.5;

const place = new Vector3();

/** The needle is the one round that reaches the heart. */
function aimAt(game: FlatGame, boss: ApocalypseBoss, ammo: AmmoId): void {
  const { globe } = game.layers;
  const pos = ammo === 'needle' ? boss.heart.getWorldPosition(place) : boss.pos;
  game.publicGame.ammo(ammo);
  game.publicGame.power(1);
  if (globe instanceof ArcadeGlobeWorld) globe.globe.gunnery.solver.aimAt(pos);
  else game.aim.aimTurretAt(pos.toArray(), ammo, 1);
}

/** Before a step. He keeps laser, heavy shell and needle for the open heart. */
export function shootAtBoss(game: FlatGame, boss: ApocalypseBoss): void {
  const { publicGame: keys, player, laser } = game;
  const { attackClock, rage } = boss.clocks;
  const toRoar = (rage ? CYCLE.raging : CYCLE.calm) - attackClock;
  const { cooldown, chargeProgress } = laser.current.state();
  const isLaserDue = toRoar < LASER.before && toRoar > -LASER.after;
  keys.laser(cooldown <= 0 && (chargeProgress > 0 || isLaserDue));
  if (chargeProgress > POINTED) {
    aimAt(game, boss, 'dart');
    return;
  }
  const meetsOpenHeart = toRoar < FLIGHT_TIME / 3 || attackClock < CYCLE.heartOpen - FLIGHT_TIME;
  const isHeavy = player.heavy <= 0 && meetsOpenHeart;
  if (!isHeavy && (player.reload > 0 || toRoar < HOLDS_FIRE)) return;
  aimAt(game, boss, isHeavy ? 'he' : meetsOpenHeart ? 'needle' : 'ap');
  keys.fire(isHeavy);
}

/** The helicopter's own circle is too slow for the boss's marks: he takes the stick and flies a faster one. */
function keepMoving({ publicGame: keys, layers, helicopter }: FlatGame): void {
  const { airlift } = layers.globe instanceof ArcadeGlobeWorld ? layers.globe : helicopter;
  if (airlift instanceof Airlift && airlift.phase !== 'ferry') keys.move(1, CIRCLING);
}

/** Fights from the sling with a player's means; yields before every step. */
export function* beatBoss(game: FlatGame, bossNow: () => ApocalypseBoss | null): Generator<void> {
  for (let boss = bossNow(); boss?.alive !== false; boss = bossNow()) {
    if (boss && boss.phase !== 'emerging') {
      keepMoving(game);
      shootAtBoss(game, boss);
    }
    yield;
  }
  game.publicGame.laser(false);
}

/** Makes a step of the way into range, and stands there, mending. */
function flatApproach(game: FlatGame, { summit }: SurfaceApocalypse): () => void {
  const { pos } = game.player;
  const { from, to } = FIRING_RANGE;
  const share = (from + to) / 2 / distance(pos, summit);
  const stand = { x: summit.x + share * (pos.x - summit.x), z: summit.z + share * (pos.z - summit.z) };
  const driver = new Driver(game);
  let hasArrived = false;
  return () => {
    const away = distance(pos, summit);
    hasArrived ||= away >= from && away <= to;
    driver.update(FIXED_STEP, hasArrived ? undefined : stand);
  };
}

/** The globe sets him down where the rim hides the boss: he drives straight down the mountain. */
function globeApproach({ player, publicGame: keys }: FlatGame, { surface, globe }: ArcadeGlobeWorld): () => void {
  const summit = surface.site('volcano').point();
  return () => {
    const { forward, right } = globe.tank.frame();
    const way = place.subVectors(player.pos, summit);
    const off = Math.atan2(way.dot(right), way.dot(forward));
    const stands = way.length() > FIRING_RANGE.from;
    keys.key('Space', stands);
    keys.key('KeyF', stands);
    keys.move(stands ? 0 : Math.max(0.2, 1 - Math.abs(off)), stands ? 0 : clamp(2.5 * off, -1, 1));
  };
}

/** He takes the marks, which few tanks outrun, and keeps the volleys off with a needle into the heart at every roar. */
export function* beatBossFromGround(game: FlatGame, apocalypse: SurfaceApocalypse): Generator<void> {
  const { globe } = game.layers;
  const approach = globe instanceof ArcadeGlobeWorld ? globeApproach(game, globe) : flatApproach(game, apocalypse);
  while (apocalypse.phase !== 'defeated') {
    const { boss } = apocalypse;
    approach();
    if (boss && boss.phase !== 'emerging') shootAtBoss(game, boss);
    yield;
  }
  game.publicGame.laser(false);
}
