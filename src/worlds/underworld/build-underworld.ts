import type { UnderworldContext } from '../../engine/contracts/world-context';
import { type ChaseRig, SceneDrawer } from '../../engine/library';
import { TankCamera } from '../heightfield-kit';
import { buildCaveBattle } from './blasts/cave-battle';
import { enemyShot } from './blasts/cave-rounds';
import { buildCaveGround } from './cave-ground';
import { Cavern } from './cavern/cavern';
import { CeilingCrystals } from './ceiling/ceiling-crystals';
import type { Habitat } from './creatures/habitat';
import { populate } from './creatures/population';
import { SpiderShadows } from './creatures/spider-shadows';
import { Extraction } from './extraction/extraction';
import { CaveFlora } from './flora/cave-flora';
import { CoolantView } from './foundry/coolant-view';
import { Foundry } from './foundry/foundry';
import { Quench } from './foundry/quench';
import { GalleryCharacter } from './galleries/gallery-character';
import { CaveHud } from './hud/cave-hud';
import { CaveMinimap } from './hud/cave-minimap';
import { CaveIndustry } from './industry/cave-industry';
import { GuardPosts } from './movement/guard-posts';
import { CaveRockView } from './rock/cave-rock-view';
import { CaveView } from './view/cave-view';
import { CAVE_ENTRY, CaveCheckpoints } from './working/cave-checkpoints';
import { CaveWorking } from './working/cave-working';

const CAMERA: ChaseRig = {
  distances: [19, 13, 30],
  rise: 10.3,
  turret: 3.3,
  gaze: 38,
  clearance: 2.6,
  sightClearance: 0.35,
};
/** Static bodies take part in the physics within this distance of the tank and the rounds, m. */
const STREAMING_RADIUS = 125;

/** Builds the whole underworld, in the order in which its pieces need one another. */
export function buildUnderworld(ctx: UnderworldContext) {
  const { player, message } = ctx;
  const { makeCanvas, tankPaint } = ctx.supplies;
  const cavern = buildCaveGround(ctx);
  const { layout, time, life, scene, lights, floor, height, cooling, floorView, expanse, ground } = cavern;
  const { physics, driver, navigation, movement, effects, fragments, craters } = cavern;
  const battle = buildCaveBattle(cavern);
  const { structures, structureContext, explode, fires, rounds } = battle;
  const { creatures, scenery } = life;

  const site = { layout, scene, physics, structureContext, makeCanvas, message };
  const landmarks = new Cavern(layout, structureContext);
  const foundry = new Foundry({ ...site, time, cooling, life, fires, effects, fragments, explode });
  const extraction = new Extraction({
    ctx,
    scene,
    layout,
    driver,
    isDockOpen: () => cooling.ready && foundry.remaining() === 0,
  });
  const quench = new Quench({ cooling, floor, effects, navigation, message });
  const coolant = new CoolantView(scene, cooling, foundry.sluice, layout.channel);

  const mine = { ...site, expanse, height, player, creatures, toolEffect: effects.toolEffect };
  const industry = new CaveIndustry({ ...mine, seed: layout.seed, crater: craters.crater });
  const guardPosts = new GuardPosts(movement);
  const habitat: Habitat = {
    ...{ ctx, player, time, scene, physics, movement, fragments },
    ...{ grid: layout.grid, support: expanse.support, noise: battle.noise },
    claimFracture: () => life.claimFracture(),
    enemyShot: (from, target) => enemyShot(rounds, from, target),
    burst: effects.flashes.burst,
    thud: effects.thud,
  };
  populate(habitat, life, { free: layout.creatures, rooms: expanse.rooms, posts: guardPosts });
  const spiderShadows = new SpiderShadows(creatures);
  scene.add(spiderShadows);
  const checkpoints = new CaveCheckpoints({ ...mine, isFlying: () => extraction.flight !== null });
  const working = new CaveWorking({
    ...mine,
    industry,
    checkpoints,
    debris: fragments.items,
    clock: () => time.clock,
    boom: ctx.boom,
  });
  const character = new GalleryCharacter({ ...mine, industry });
  const bed = { ...mine, seed: layout.seed, zones: character.zones, fragments };
  const flora = new CaveFlora(bed);
  const ceilingCrystals = new CeilingCrystals(bed);
  scenery.push(character, flora, ceilingCrystals);
  const rockView = new CaveRockView(scene, expanse.surfaces, layout);

  const drawer = new SceneDrawer({
    scene,
    player,
    physics,
    tankPaint,
    sun: lights.key,
    onLeft: () => floorView.tiles.coarsen(),
  });
  drawer.addPosable(extraction);
  drawer.movers.add(foundry.scrap.mesh);
  drawer.movers.addEach((visit) => {
    for (const { g, alive } of creatures) if (g && alive) visit(g);
  });
  const tankCamera = new TankCamera({ ctx, physics, drawer, rounds, ground, stage: extraction.stageCamera }, CAMERA);
  const views = { floorView, rockView, landmarks, coolant, lights, effects, lamps: industry.lamps };
  const view = new CaveView({ ...views, ctx, time, drawer, tankCamera, structures, scenery, creatures, spiderShadows });
  const hud = new CaveHud({ ctx, foundry, cooling, extraction, life, working });
  const minimap = new CaveMinimap({
    makeCanvas,
    player,
    layout,
    floor,
    route: expanse.route,
    foundry,
    creatures,
    working,
  });

  scene.updateMatrixWorld(true);
  physics.regions.enable([CAVE_ENTRY], { radius: STREAMING_RADIUS });
  return {
    ...cavern,
    ...battle,
    ...{ foundry, extraction, quench, industry, guardPosts, checkpoints, working },
    ...{ landmarks, character, flora, ceilingCrystals },
    ...{ drawer, tankCamera, view, hud, minimap },
  };
}

/** Every piece of the built world. Only the front, the step and the reports see all of them. */
export type Cave = ReturnType<typeof buildUnderworld>;
