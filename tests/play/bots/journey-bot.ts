import { caveLightObjective } from '../../../src/engine/runtime/missions/cave-light-objective';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { ArcadeGlobeWorld } from '../../../src/worlds/arcade-globe-world';
import { SourceGlobeContent } from '../../../src/worlds/arcade-globe-world/content/source-globe-content';
import { CellWorld } from '../../../src/worlds/cell-world';
import { SurfaceApocalypse } from '../../../src/worlds/surface-apocalypse';
import { Underworld } from '../../../src/worlds/underworld';
import { beatBoss } from './boss-bot';
import { CaveBot, goDown } from './cave-bot';
import { driveTo, followMarker } from './cell-bot';
import { GlobeBot } from './globe-bot';
import { shootOnGlobe } from './globe-gunner';

/** Yields before every step, and the name of each leg as it begins. */
type Journey = Generator<unknown>;

function* goDownOnGlobe(game: FlatGame, world: ArcadeGlobeWorld): Journey {
  const gate = worldOf(world.content, SourceGlobeContent).systems.gate!;
  const bot = new GlobeBot({ game, world }, gate.sourceSite);
  let canHit = false;
  for (let step = 0; game.layers.isAt('globe'); step++) {
    const away = game.player.pos.distanceTo(gate.center);
    if (step % 15 === 0)
      canHit = !gate.opened && away < 150 && shootOnGlobe({ game, world }, { at: gate.pos, entity: gate });
    if (canHit || (gate.opened && gate.phase !== 'open')) game.publicGame.move(0, 0);
    else bot.drive();
    yield;
  }
}

/** Once a second, until it has had its effect. */
function* tapE(game: FlatGame, isDone: () => boolean): Journey {
  for (let step = 1; !isDone(); step++) {
    game.publicGame.key('KeyE', step % 60 > 50);
    yield;
  }
  game.publicGame.key('KeyE', false);
}

function worldOf<World>(world: unknown, kind: abstract new (...parts: never[]) => World): World {
  if (!(world instanceof kind)) throw new Error(`${kind.name} has not loaded`);
  return world;
}

/** From the start of a free run through every world that a tank can drive to, with stick, gun and keys alone. */
export function* longJourney(game: FlatGame): Journey {
  const { layers, player, publicGame: keys } = game;
  const globe = layers.globe && worldOf(layers.globe, ArcadeGlobeWorld);

  yield 'ice';
  yield* globe ? goDownOnGlobe(game, globe) : goDown(game);

  yield 'working';
  const cave = worldOf(layers.lower, Underworld);
  const caveBot = new CaveBot(game, cave);
  yield* caveBot.followMarker(() => caveLightObjective(cave, player));

  yield 'portal';
  driveTo(game, undefined);
  yield* tapE(game, () => layers.isAt('cell'));

  yield 'cell';
  const cell = worldOf(layers.cell, CellWorld);
  keys.ammo('ap');
  while (!cell.missionState().completed) yield followMarker(game, cell);

  yield 'way back';
  driveTo(game, undefined);
  yield* tapE(game, () => layers.isAt('lower'));

  yield 'spiral';
  yield* caveBot.leaveWorking();

  yield 'foundry';
  yield* caveBot.winFoundry();

  yield 'flight';
  keys.key('Space', false);
  const apocalypse = () => (globe?.content ?? { apocalypse: game.apocalypse.current }).apocalypse;
  while (!apocalypse()) yield;

  yield 'boss';
  yield* beatBoss(game, () => worldOf(apocalypse(), SurfaceApocalypse).boss);

  yield 'landing';
  keys.move(0, 0);
  const { airlift } = globe ?? game.helicopter;
  yield* tapE(game, () => !airlift?.active);
  if (globe) return;

  yield 'down again';
  yield* goDown(game);
}
