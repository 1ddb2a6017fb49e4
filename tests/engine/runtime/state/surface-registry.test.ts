import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import { SurfaceRegistry } from '../../../../src/engine/runtime/state/surface-registry';
import { lcgRandom } from '../../../../src/math/random-streams';

const random = lcgRandom(5);
const between = (low: number, high: number): number => low + random() * (high - low);

function thing(x = between(-520, 520), z = between(-670, 670), radius = random() < 0.02 ? 80 : between(0.5, 12)) {
  return { alive: true, kind: 'structure', pos: new Vector3(x, 0, z), radius, hitR: radius } as GameEntity;
}

test('finds whatever reaches a place, in the order of the list, while things come, move and go', () => {
  const registry = new SurfaceRegistry(500, 650);
  const { entities } = registry;
  for (let index = 0; index < 3000; index++) entities.push(thing());
  const found: GameEntity[] = [];
  for (let step = 0; step < 40; step++) {
    entities.push(thing());
    for (const entity of entities) if (entity.radius > 11) entity.pos.x += 1;
    if (step % 9 === 0) entities[step * 20]!.alive = false;
    for (let look = 0; look < 6; look++) {
      const place = new Vector3(between(-500, 500), 0, between(-650, 650));
      const touched = entities.filter(({ pos, radius }) => Math.hypot(pos.x - place.x, pos.z - place.z) <= radius + 25);
      expect(registry.near(place, 25, found)).toEqual(touched);
    }
    registry.prune();
  }
  expect(entities.every((entity) => entity.alive)).toBe(true);
  const runner = thing(-400, 0, 3);
  entities.push(runner);
  // Somebody goes, and so all that are left are sorted anew, the runner too.
  entities[0]!.alive = false;
  registry.prune();
  for (let step = 0; step < 600; step++) {
    runner.pos.x += 1;
    registry.updateAll(1 / 60);
    if (step % 50 === 0) expect(registry.near(runner.pos, 1, found), `${step} m on`).toContain(runner);
    registry.prune();
  }
});

test('what is stepped stays until it says otherwise, dies, or has burnt down', () => {
  const registry = new SurfaceRegistry(100, 100);
  const flock = { update: () => undefined };
  const done = { update: () => false };
  const wreck = { update: () => true, alive: false, burnTime: 2 };
  const dead = { update: () => true, alive: false };
  registry.updatables.push(flock, done, wreck, dead);
  registry.updateAll(1 / 60);
  expect(registry.updatables).toEqual([flock, wreck]);
});
