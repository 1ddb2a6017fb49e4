import { Body, Box, Vec3 } from 'cannon-es';
import { Box3 } from 'three';
import { expect, test } from 'vitest';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import { Rockslide } from '../../../../src/engine/structures/set-pieces/rockslide/rockslide';
import { rampBase } from '../../../../src/engine/structures/set-pieces/rockslide/rockslide-site';
import { mischiefYard } from './mischief-yard';

/** Two slides on one hillside, 60 m apart; a tank stands below the first. */
function hillside() {
  const ground = (x: number) => 40 + 0.3 * x;
  const yaw = Math.PI / 2;
  const at = (z: number) => ({ x: 0, z, yaw, y: rampBase(0, z, yaw, ground) });
  const yard = mischiefYard({ ground, site: at(0) });
  const slide = yard.arcade.slide as Rockslide;
  const other = new Rockslide(yard.arcade, at(60));
  yard.arcade.sourceSlides = [slide, other];
  const tank = new Body({ mass: 5500, position: new Vec3(-30, ground(-30) + 1.5, 0) });
  tank.addShape(new Box(new Vec3(2, 1, 5)));
  tank.gameEntity = { kind: 'enemy', alive: true, hp: 100 } as GameEntity;
  yard.physics.world.addBody(tank);
  return { ...yard, slide, other, tank };
}

test('the gate holds the rocks until a shot breaks its support, then they run over what stands below', () => {
  const { arcade, slide, other, tank, rewards, impacts, physics, seen, step } = hillside();
  step(8);
  const rocks = slide.rig.rocks;
  expect(rocks.every(({ position }) => position.x > -6)).toBe(true);
  // The train smokes elsewhere.
  const dust = () => seen.particles.filter((puff) => puff.distanceTo(slide.g.position) < 60).length;
  expect([impacts, dust()]).toEqual([[], 0]);

  const { support } = slide;
  support.blast(support.pos, 8, 44);
  expect(support.alive).toBe(true);
  support.blast(support.pos, 8, 2);
  expect(physics.world.bodies).not.toContain(slide.rig.gate);
  expect([arcade.counters.rockfalls, rewards]).toEqual([1, [['ГОРА ПОЕХАЛА', 350, 1]]]);
  support.blast(support.pos, 8, 100);
  expect(arcade.counters.rockfalls).toBe(1);

  step(2);
  const rolls = rocks.map(({ velocity, angularVelocity, boundingRadius }) => {
    const ahead = new Vec3(0, 1, 0).cross(velocity);
    return (angularVelocity.dot(ahead) * boundingRadius) / ahead.lengthSquared();
  });
  // They roll, and don't slide like sledges.
  expect(rolls.reduce((sum, roll) => sum + roll) / rocks.length).toBeGreaterThan(0.6);
  step(6);
  expect(slide.rocks.filter(({ m }) => m.position.x < -25).length).toBeGreaterThan(3);
  expect(dust()).toBeGreaterThan(50);
  const blows = impacts.filter(({ target, source }) => target === tank && source === 'КАМНЕПАД');
  expect(blows.reduce((sum, { damage }) => sum + damage, 0)).toBeGreaterThan(50);
  expect(other.rig.released).toBe(false);
});

test('its slope stands on the ground, also when shells have dug that away', () => {
  const { slide } = hillside();
  const groundAtFoot = slide.site.y;
  expect(new Box3().setFromObject(slide.g).min.y).toBeLessThan(groundAtFoot - 10);
});
