/*
 * Turns the state of the run into an ordered list of things to shoot at. marksOf chooses the
 * sources by session mode, and small builders give each target an aim point and, for what moves, a
 * velocity. Order matters: the gunner tries marks from the front, and the bot drives towards the
 * first when it needs a better place. bombersOf also feeds the dodging.
 */
import { Vector3 } from 'three';
import type { Bomber } from '../../../../src/engine/combat/enemies/bomber';
import type { EnemyTank } from '../../../../src/engine/combat/enemies/enemy-tank';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import type { ContractTarget } from '../../../../src/engine/flat-world/sites/contract-board';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import { distance } from './driver';
import type { Mark } from './gunner';

/** Guards farther than this are left alone until their turn comes, m. */
const THREAT = 230;

/** What the run asks the player to shoot at now, the most urgent first. */
export function marksOf(game: FlatGame): Mark[] {
  const { session, registry, player } = game;
  const byDistance = (marks: Mark[]) => marks.sort((a, b) => distance(a.at, player.pos) - distance(b.at, player.pos));
  const tanks = (registry.enemyTanks as EnemyTank[]).filter(({ alive }) => alive);
  // The limit holds for guards alone: one at 300 m is skipped, while another tank at 300 m stays
  // in.
  const foes = byDistance(tanks.filter(({ guard, pos }) => !guard || distance(pos, player.pos) < THREAT).map(tankMark));
  switch (session.mode) {
    case 'tasks':
      return yardMarks(game);
    case 'operations':
      return [...operationMarks(game), ...foes];
    case 'contracts': {
      const open = game.contracts.items.filter(({ done }) => !done);
      return [...foes, ...byDistance(open.flatMap(({ entity }) => contractMarks(game, entity)))];
    }
    default:
      return [...bombersOf(game).map(bomberMark), ...submarineMarks(game), ...foes];
  }
}

function tankMark(tank: EnemyTank): Mark {
  const { pos, yaw, sp } = tank;
  // Yaw 0 points along +z, so a tank with yaw 0 and sp 5 gets the velocity (0, 0, 5).
  const velocity = { x: sp * Math.sin(yaw), y: 0, z: sp * Math.cos(yaw) };
  return { at: { x: pos.x, y: pos.y + 1.6, z: pos.z }, velocity, entity: tank };
}

/** Those that may still harm: the last bombs come down as the plane passes. */
export function bombersOf({ registry, player }: FlatGame): Bomber[] {
  const planes = registry.entities.filter(({ kind }) => kind === 'bomber') as Bomber[];
  // The dot product tells how far ahead on the course the player lies: a plane 50 m past him gives
  // -50 and counts, one 100 m past gives -100 and drops out.
  return planes.filter(({ pos, dir }) => (player.pos.x - pos.x) * dir.x + (player.pos.z - pos.z) * dir.z > -80);
}

function bomberMark(plane: Bomber): Mark {
  return { at: plane.pos, velocity: plane.dir.clone().multiplyScalar(plane.speed), entity: plane };
}

/** Its core while it has one; else another part with every shot. */
function thingMark({ score }: FlatGame, thing: GameEntity & { core?: number }): Mark {
  const parts = [...(thing.parts?.values() ?? [])];
  // With five parts and no core, shot counts 0, 1 and 2 pick parts 0, 2 and 4. Without parts the
  // index is NaN, part is undefined and the thing's own position serves.
  const part = thing.parts?.get(thing.core ?? -1) ?? parts[(7 * score.stats.shots) % parts.length];
  const at = part ? part.m.getWorldPosition(new Vector3()) : thing.pos;
  return { at, velocity: thing.body?.velocity, entity: thing };
}

function submarineMarks({ arcade: { sub, torpedoes } }: FlatGame): Mark[] {
  const targets = [...torpedoes, ...(sub?.pending ? [sub.launcher] : [])];
  return targets.map((entity) => ({ at: entity.pos, entity }));
}

function operationMarks(game: FlatGame): Mark[] {
  // Without a train the list comes in as undefined, which the default turns into no marks.
  const things = (list: readonly GameEntity[] = []) =>
    list.filter(({ alive }) => alive).map((one) => thingMark(game, one));
  switch (game.operations?.runner.item.id) {
    case 'launch': {
      const port = game.pocketPort ?? game.frontierPort;
      const stage = port && { at: port.rocket.pos.clone().setY(port.rocket.pos.y + 12), entity: port.rocket };
      return port && stage ? [stage, ...things([port.rocket])] : [];
    }
    case 'freight':
      return things(game.arcade.train?.cars.slice(0, 2));
    case 'coop':
      return game.coop.flock.released ? [] : things([game.coop]);
    default:
      return submarineMarks(game);
  }
}

/**
 * A group that has not spawned yields a mark with an empty list of rounds: the gunner has nothing
 * to try and doesn't count it as seen, yet the bot can still drive there.
 */
function contractMarks(game: FlatGame, target: ContractTarget): Mark[] {
  const { group, trees, pos } = target;
  if (group?.spawned) return (group.enemies as EnemyTank[]).filter(({ alive }) => alive).map(tankMark);
  // Guards come out when somebody comes near: there is nothing to shoot at before.
  if (group) return [{ at: pos, only: [] }];
  if (trees) {
    const standing = (trees as GameEntity[]).filter(({ alive, falling }) => alive && !falling);
    return standing.map((entity) => ({ at: entity.pos.clone().setY(entity.pos.y + 1.5), entity }));
  }
  // Compares identity, not coordinates: a target that shares its pos object with a train car is
  // shot at as that car.
  const car = game.arcade.train?.cars.find((one) => one.pos === pos);
  return [thingMark(game, car ?? (target as GameEntity))];
}

function yardMarks({ yard, yardTasks }: FlatGame): Mark[] {
  // Without an active task the posts are taken; without a yard the result is an empty list.
  const props = yard && [yard.posts, [yard.barrel], yard.stack][yardTasks?.active ?? 0];
  return (props ?? []).filter(({ alive }) => alive).map((entity) => ({ at: entity.pos, entity, only: ['ap'] }));
}
