import { Scene, Vector3 } from 'three';
import { ChainImpacts } from '../../../src/engine/combat/blasts/chain-impacts';
import { DebrisPool } from '../../../src/engine/combat/debris/debris-pool';
import { DebrisRelease } from '../../../src/engine/combat/debris/detach-debris';
import { TerrainPhysics } from '../../../src/engine/combat/tank/terrain-physics';
import type { GameEntity, Updatable } from '../../../src/engine/contracts/game-entity';
import type { HeightAt } from '../../../src/engine/contracts/ground-queries';
import type { FrontierContext, StructureContext } from '../../../src/engine/contracts/structure-context';
import { DebrisDust } from '../../../src/engine/effects/debris-dust';
import { FlatGround } from '../../../src/engine/ground-frame/flat-ground';
import { SurfaceRegistry } from '../../../src/engine/runtime/state/surface-registry';
import { Diary } from './film';

const STEP = 1 / 60;
const CELLS = 80;
const CELL = 5;

/** Pieces leave without a spin of their own: what comes of them then hangs on nobody's draws. */
export const NO_LUCK = { range: (from: number, to: number): number => (from + to) / 2 };

/** Ground 400 m wide on which structures stand, break and burn; it writes down what they ask of the world. */
export function structureYard({ ground = 0 as number | HeightAt } = {}) {
  const scene = new Scene();
  const height: HeightAt = typeof ground === 'number' ? () => ground : ground;
  const half = (CELLS * CELL) / 2;
  const heights = Float32Array.from({ length: (CELLS + 1) ** 2 }, (_, node) =>
    height((node % (CELLS + 1)) * CELL - half, Math.floor(node / (CELLS + 1)) * CELL - half),
  );
  const physics = new TerrainPhysics(heights, CELLS, half, CELL);
  const chains = new ChainImpacts(physics, { impact: (record) => record.target.gameEntity?.impact?.(record) ?? false });
  const pool = new DebrisPool({ scene, physics, watch: (body, chain) => chains.watch(body, chain) });
  const { detachDebris } = new DebrisRelease({ scene, pool, random: NO_LUCK, cloneTankPaint: (paint) => paint });
  const registry = new SurfaceRegistry(half, half);
  const { entities, updatables } = registry;
  const rewards: [number, string | undefined][] = [];
  const messages: string[] = [];
  const explosions: { position: Vector3; radius: number; damage: number }[] = [];
  const player = new Vector3(0, 0, 190);
  const diary = new Diary();
  const dust = new DebrisDust(
    pool.items,
    {
      crumble: (at, size) => diary.note('dust of breaking', at, 1, { 'm wide': size }),
      thud: (at, size) => diary.note('dust of landing', at, 1, { 'm wide': size }),
    },
    new FlatGround({ height }),
  );

  const context: StructureContext = {
    scene,
    physics,
    height,
    register(entity) {
      entities.push(entity);
      // Birds go with their flock.
      if (entity.update) updatables.push(entity as GameEntity & Updatable);
    },
    detach(mesh, velocity, spin, chain) {
      diary.noteRelease(mesh, velocity, spin);
      return detachDebris(mesh, velocity, spin, chain);
    },
    reward(points, text) {
      rewards.push([points, text]);
      diary.note(`+ ${text}`, undefined, points / 10);
    },
    message(text) {
      messages.push(text);
      diary.note(`» ${text}`);
    },
    explode({ x, y, z }, radius, damage, power) {
      const position = new Vector3(x, y, z);
      explosions.push({ position, radius, damage });
      diary.noteBurst(position, radius, damage, power);
      for (const entity of entities) {
        if (entity.alive && entity.pos.distanceTo(position) < radius + entity.radius)
          entity.blast?.(position, radius, damage);
      }
      return true;
    },
    fire(point, dt, age) {
      diary.note('fire, half s', point, 2 * dt, { 's old': age });
      for (const entity of entities) if (entity.alive) entity.heat?.(new Vector3(point.x, point.y, point.z), dt);
    },
  };
  const shots: { from: Vector3; to: Vector3; damage?: number }[] = [];
  const flares: number[] = [];
  const frontier: FrontierContext = {
    ...context,
    player: () => player,
    ground: height,
    hostile: () => true,
    sight: () => true,
    shoot(from, to, damage) {
      shots.push({ from: from.clone(), to: to.clone(), damage });
      diary.note('shots', from);
      diary.noteOrder('shot', damage);
    },
    flare(point, dt, age) {
      flares.push(age);
      diary.note('flame, half s', point, 2 * dt);
    },
    steam(point) {
      flares.push(0);
      diary.note('steam', point);
    },
  };

  /** Runs the yard for some seconds. */
  const step = (seconds: number): void => {
    for (let count = Math.round(seconds / STEP); count > 0; count--) {
      physics.step(STEP);
      chains.update(STEP);
      registry.updateAll(STEP);
      pool.update(STEP);
      dust.update();
    }
  };
  return {
    scene,
    physics,
    pool,
    debris: pool.items,
    clearDebris() {
      while (pool.items.length > 0) pool.drop(0);
    },
    context,
    frontier,
    player,
    entities,
    updatables,
    rewards,
    messages,
    explosions,
    shots,
    flares,
    diary,
    step,
  };
}

export const at = (x: number, y: number, z: number): Vector3 => new Vector3(x, y, z);
