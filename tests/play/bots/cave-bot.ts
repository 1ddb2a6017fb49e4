import { Vector3 } from 'three';
import type { AmmoId } from '../../../src/catalogues/ids';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { ballisticStep } from '../../../src/math/ballistics';
import { copyPoint, type Point3, type PointXZ } from '../../../src/math/vectors';
import type { Underworld } from '../../../src/worlds/underworld';
import { driveTo } from './cell-bot';
import { Driver, distance } from './flat-map/driver';
import { Gunner } from './flat-map/gunner';

/** Yields before every step. */
type Script = Generator<void>;

/** The squares in which he plans his way, m. */
const SQUARE = 4;
/** What he keeps free round the tank's middle, and off the lava: the first with which he finds a way; m. */
const ROOMS = [
  { room: 3.6, shore: 8 },
  { room: 3.6, shore: 4 },
  { room: 2, shore: 4 },
  { room: 0, shore: 4 },
];
type Room = (typeof ROOMS)[number];
const GUN_HEIGHT = 2.6; // m
/** He shoots at no creature farther off, m. */
const THREAT = 70;
/** In steps. */
const REPLAN = 120;
const PATIENCE = 240;

/** He waits this near to the track while a train passes within so many metres of him. */
const CROSSING = { from: 7, to: 22, train: 75 };

function isTrainDue({ player: { pos }, terrain, arcade: { train } }: FlatGame): boolean {
  const off = terrain.railDistance(pos.x, pos.z);
  if (off < CROSSING.from || off > CROSSING.to) return false;
  return train?.cars.some(({ pos: car }) => distance(car, pos) < CROSSING.train) ?? false;
}

/** Shoots the iceberg's core and drives into the funnel. */
export function* goDown(game: FlatGame): Script {
  const { gate, player, publicGame: keys } = game;
  if (!gate) throw new Error('This map has no way down');
  const [driver, gunner] = [new Driver(game), new Gunner(game)];
  let canHit = false;
  for (let step = 0; game.layers.isAt('surface'); step++) {
    if (step % 15 === 0) canHit = !gate.opened && gunner.shoot([{ at: gate.pos, entity: gate }]);
    const isWaiting = gate.opened && gate.phase !== 'open' && distance(player.pos, gate.site) < 90;
    driver.update(FIXED_STEP, canHit || isWaiting || isTrainDue(game) ? undefined : gate.site);
    yield;
  }
  keys.key('KeyF', false);
}

/** Plays the underworld with the stick, the gun and the keys alone. */
export class CaveBot {
  private route: PointXZ[] = [];
  private routeAge = REPLAN;
  /** Where he got stuck on something that he had not seen. */
  private readonly blocked: PointXZ[] = [];
  private lastMoved = { x: 0, z: 0, steps: 0 };

  constructor(
    private readonly game: FlatGame,
    private readonly world: Underworld,
  ) {}

  /** Sluice, furnaces and dock; ends when the helicopter has him. */
  *winFoundry(): Script {
    const { world, game } = this;
    const sluice = world.mechanisms[0]!;
    yield* this.destroy(sluice.structure.pos.clone().add(new Vector3(0, 3, -3.2)), () => sluice.active);
    for (const furnace of world.furnaces) yield* this.destroy(furnace.pos.clone().setY(6), () => !furnace.isLit);
    while (!world.flight) {
      const isThere = distance(game.player.pos, world.layout.dock) < 8;
      if (!this.fightBack()) this.headFor(isThere || !world.cooling.ready ? undefined : world.layout.dock);
      game.publicGame.key('KeyE', isThere);
      yield;
    }
    game.publicGame.key('KeyE', false);
  }

  /** Does what the marker of "ПОКА СВЕТИТ" says. */
  *followMarker(objective: () => { stage: string; target?: { position: readonly number[] } } | undefined): Script {
    const { game } = this;
    for (let now = objective(); now?.target; now = objective()) {
      const [x = 0, y = 0, z = 0] = now.target.position;
      const place = { x, y, z };
      const isMark = ['guards', 'panel', 'clear'].includes(now.stage);
      if (!this.fightBack()) {
        if (isMark && this.shoot(place)) this.headFor(undefined);
        else if (now.stage === 'digging' || now.stage === 'settling') this.headFor(undefined);
        else if (game.player.pos.z > -150) this.headFor({ x: 0, z: -170 });
        else this.steer(place, now.stage === 'passage' ? 4.5 : 0);
      }
      yield;
    }
  }

  /** From the repair ring out through the plug, and down the spiral to the cavern. */
  *leaveWorking(): Script {
    const { working, expanse } = this.world;
    const { gatePosition, out, room } = working;
    const passage = [12, -14].map((along) => gatePosition.clone().addScaledVector(out, along));
    const spiral = expanse.route.slice(0, room.id + 1).reverse();
    for (const point of [...passage, ...spiral, { x: 0, z: -145 }]) {
      while (distance(point, this.game.player.pos) > 6) {
        if (!this.fightBack()) this.steer(point, 4.5);
        yield;
      }
    }
  }

  private *destroy(mark: Vector3, isGone: () => boolean): Script {
    let stand: PointXZ | undefined;
    const seen: PointXZ[] = [];
    for (let step = 0; !isGone(); step++) {
      const { pos } = this.game.player;
      // Another place whenever twenty seconds have brought nothing.
      if (step % 1200 === 0) {
        if (stand) seen.push(stand);
        stand = this.findStand(mark, seen);
      }
      const isInReach = distance(mark, pos) < 70;
      if (!this.fightBack()) this.headFor(isInReach && this.shoot(mark) ? undefined : (stand ?? mark));
      yield;
    }
  }

  /** The nearest place from which nothing hides the mark, well away from those that were of no use. */
  private findStand(mark: Vector3, useless: readonly PointXZ[]): PointXZ | undefined {
    const { world } = this;
    const { pos } = this.game.player;
    const stands = [26, 34, 42, 50].flatMap((away) =>
      Array.from({ length: 24 }, (_, hour) => ({
        x: mark.x + away * Math.sin((hour * Math.PI) / 12),
        z: mark.z + away * Math.cos((hour * Math.PI) / 12),
      })),
    );
    return stands
      .filter((stand) => useless.every((other) => distance(other, stand) > 12) && this.isFree(stand, ROOMS[0]!))
      .sort((a, b) => distance(a, pos) - distance(b, pos))
      .find(({ x, z }) => {
        const met = world.contact(new Vector3(x, world.height(x, z) + GUN_HEIGHT, z), mark, { owner: 'p' });
        return !met || met.point.distanceTo(mark) < 4;
      });
  }

  /** True while he stands to shoot at a creature. */
  private fightBack(): boolean {
    const { pos } = this.game.player;
    const near = this.world.creatures.filter((it) => it.alive && pos.distanceTo(it.pos) < THREAT);
    // Darts: shells that miss would dig up his own way.
    const isShooting = near.some((it) => this.shoot(it.aimPoint(), 'dart', it));
    if (isShooting) this.headFor(undefined);
    return isShooting;
  }

  /** Looks along the arc first, as a player does. False when the mark can't be hit from here. */
  private shoot(mark: Point3, ammo: AmmoId = 'ap', entity?: object): boolean {
    const { publicGame: keys, player, aim, gun } = this.game;
    if (player.reload > 0.1) return Math.abs(player.sp) < 1;
    keys.ammo(ammo);
    if (!aim.aimTurretAt([mark.x, mark.y, mark.z], ammo, 1)) return false;
    const { origin, velocity, round } = gun.launch();
    for (let from = origin.clone(), to = origin.clone(), piece = 0; piece < 30; piece++, from.copy(to)) {
      ballisticStep(to, velocity, 0.1);
      const met = this.world.contact(from, to, { owner: 'p' });
      if (!met) continue;
      const isGood = met.hit === entity || met.point.distanceTo(copyPoint(mark, from)) < 5;
      if (!isGood || met.point.distanceTo(player.pos) < round.radius + 3) return false;
      if (Math.abs(player.sp) < 0.3) keys.fire(false);
      return true;
    }
    return false;
  }

  /** Over the cavern's floor, round lava, craters and whatever stands there. */
  private headFor(goal: PointXZ | undefined): void {
    const { pos } = this.game.player;
    if (!goal) {
      driveTo(this.game, undefined);
      this.lastMoved.steps = 0;
      this.routeAge = REPLAN;
      return;
    }
    if (this.routeAge++ >= REPLAN) {
      this.route = [];
      for (const room of ROOMS) if (this.route.length === 0) this.route = this.findRoute(goal, room) ?? [];
      this.routeAge = 0;
    }
    while (this.route.length > 1 && distance(this.route[0]!, pos) < 6.5) this.route.shift();
    this.steer(this.route[0] ?? pos);
  }

  /** Backs out when he gets nowhere. `beyond` (m) carries him through a point at which he would stop. */
  private steer(point: PointXZ, beyond = 0): void {
    const { player, publicGame: keys } = this.game;
    const { pos } = player;
    const share = 1 + beyond / (distance(point, pos) || 1);
    driveTo(this.game, { x: pos.x + share * (point.x - pos.x), z: pos.z + share * (point.z - pos.z) });
    const waited = this.lastMoved.steps++;
    if (waited < PATIENCE && distance(pos, this.lastMoved) <= 2 && share * distance(point, pos) >= 5) return;
    if (waited < PATIENCE || waited > 1.4 * PATIENCE) this.lastMoved = { x: pos.x, z: pos.z, steps: 0 };
    else if (waited === PATIENCE) {
      // With the fourth failure he presses R.
      if (this.blocked.push(point) % 4 === 0) keys.recover();
    } else keys.move(this.isDryAhead(-1) ? -1 : 1, 0.4);
  }

  /** Nobody backs into lava that he sees. */
  private isDryAhead(direction: number): boolean {
    const { pos, yaw } = this.game.player;
    return [6, 9, 12].every((way) => {
      const ahead = direction * way;
      return this.world.support(pos.x + ahead * Math.sin(yaw), pos.z + ahead * Math.cos(yaw), pos.y + 2) > -1.9;
    });
  }

  /** A flood from the tank's square; none when it does not come near the goal. */
  private findRoute(goal: PointXZ, room: Room): PointXZ[] | undefined {
    const { pos } = this.game.player;
    const keyOf = ({ x, z }: PointXZ) => 4096 * x + z;
    const start = { x: SQUARE * Math.round(pos.x / SQUARE), z: SQUARE * Math.round(pos.z / SQUARE) };
    const cameFrom = new Map<number, PointXZ | undefined>([[keyOf(start), undefined]]);
    const open = [start];
    let best = start;
    for (const square of open) {
      if (distance(square, goal) < distance(best, goal)) best = square;
      if (distance(best, goal) < SQUARE) break;
      for (const [dx, dz] of [
        [0, 1],
        [1, 0],
        [-1, 0],
        [0, -1],
        [1, 1],
        [-1, 1],
        [1, -1],
        [-1, -1],
      ] as const) {
        const next = { x: square.x + SQUARE * dx, z: square.z + SQUARE * dz };
        if (cameFrom.has(keyOf(next)) || Math.abs(next.x) > 100 || next.z < -180 || next.z > 120) continue;
        cameFrom.set(keyOf(next), square);
        if (this.isFree(next, room)) open.push(next);
      }
    }
    if (distance(best, goal) > 3 * SQUARE) return undefined;
    const route: PointXZ[] = [];
    for (let square: PointXZ | undefined = best; square; square = cameFrom.get(keyOf(square))) route.unshift(square);
    return route;
  }

  private isFree({ x, z }: PointXZ, { room, shore }: Room): boolean {
    if (room > 0 && this.blocked.some((place) => distance(place, { x, z }) < 5)) return false;
    const { height, physics } = this.world;
    const lowest = Math.min(
      height(x, z),
      height(x - shore, z),
      height(x + shore, z),
      height(x, z - shore),
      height(x, z + shore),
    );
    return lowest > -1.9 && (room === 0 || physics.cameraPointClear({ x, y: 1, z }, room));
  }
}
