import { Scene } from 'three';
import { mergeWorldSize } from '../../catalogues/maps';
import type { PartImpact } from '../../engine/contracts/game-entity';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { UnderworldContext } from '../../engine/contracts/world-context';
import { TankDriver, TerrainPhysics } from '../../engine/library';
import { Fragments } from '../heightfield-kit';
import { createCaveChains } from './blasts/cave-chains';
import { Craters } from './blasts/craters';
import { CaveLife } from './cave-life';
import { CaveFloor } from './floor/cave-floor';
import { FloorView } from './floor/floor-view';
import { LavaCooling } from './foundry/lava-cooling';
import { generateUnderworldLayout } from './layout/underworld-layout';
import { CaveMovement } from './movement/cave-movement';
import { CaveNavigation } from './movement/cave-navigation';
import { CaveExpanse } from './rock/cave-expanse';
import { CaveEffects } from './view/cave-effects';
import { CaveLights } from './view/cave-lights';
import { CAVE_ENTRY } from './working/cave-checkpoints';

/** A deck up to this far above the tank is still its own ground, m. */
const OWN_LEVEL = 4;
/** Debris this far beyond the world's edge is dropped, m. */
const OUTSIDE = 20;

/** The empty cavern: floor, rock, light and physics, with the tank in it and all that moves the ground. */
export function buildCaveGround(ctx: UnderworldContext) {
  const { player } = ctx;
  const layout = generateUnderworldLayout(ctx.seed, mergeWorldSize(ctx.world));
  const { grid } = layout;
  const { segments, depthSegments, half, halfZ, cell } = grid;
  const time = { clock: 0, ticks: 0 };
  const life = new CaveLife();

  const scene = new Scene();
  scene.name = 'undersea-foundry';
  scene.environment = ctx.environment;
  scene.environmentIntensity = ctx.environmentIntensity;
  const lights = new CaveLights(scene);

  const floor = new CaveFloor(layout);
  const { heights, height } = floor;
  const cooling = new LavaCooling(layout, heights);
  const physics = new TerrainPhysics(heights, segments, half, cell, depthSegments, halfZ);
  const driver = new TankDriver(ctx, physics, { ...CAVE_ENTRY, y: 0 });
  const floorView = new FloorView(scene, floor, cooling);
  const kineticCrater = (impact: PartImpact): number | false => craters.kineticCrater(impact);
  const expanse = new CaveExpanse({ layout, physics, height, kineticCrater });
  const { support } = expanse;
  /** Floor or deck, whichever the tank is on. */
  const ground: HeightAt = (x, z) => support(x, z, player.pos.y + OWN_LEVEL);
  const navigation = new CaveNavigation({
    expanse,
    physics,
    height,
    creatures: life.creatures,
    clock: () => time.clock,
  });
  const movement = new CaveMovement(navigation);

  const effects = new CaveEffects({ ctx, scene, lights, cooling, support, ground });
  const domino = createCaveChains({ ctx, physics, effects: effects.combatFx, kineticCrater });
  const fragments = new Fragments({
    scene,
    physics,
    ground: (x, z, y = player.pos.y) => support(x, z, y + 2),
    watch: (body, chain) => domino.watch(body, chain),
    inside: ({ x, z }) => Math.abs(x) < half + OUTSIDE && Math.abs(z) < halfZ + OUTSIDE,
    touch: true,
  });
  effects.watchDebris(fragments.items);
  const craters: Craters = new Craters({
    floor,
    expanse,
    detach: fragments.detach,
    groundChanged(point, radius) {
      navigation.invalidate();
      effects.groundMarks.changed(point.x, point.z, radius);
      for (const scenery of life.scenery) scenery.groundChanged(point, radius);
    },
  });
  floor.watch(({ i0, i1, j0, j1 }) => {
    physics.terrainChanged(heights, i0, i1, j0, j1);
    const reach = (cell * Math.hypot(i1 - i0, j1 - j0)) / 2;
    effects.groundMarks.changed((cell * (i0 + i1)) / 2 - half, (cell * (j0 + j1)) / 2 - halfZ, reach);
  });

  return {
    ...{ ctx, player, layout, grid, time, life, scene, lights },
    ...{ floor, height, cooling, floorView, expanse, support, ground },
    ...{ physics, driver, navigation, movement, effects, domino, fragments, craters },
  };
}

export type CaveGround = ReturnType<typeof buildCaveGround>;
