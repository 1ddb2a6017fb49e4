import { toTriple } from '../../math/vectors';
import type { FurtherLayer } from '../contracts/sub-world';
import { FIXED_STEP } from '../runtime/frame/frame-state';
import { graphicsInfo } from '../runtime/frame/graphics-info';
import type { FlatGame } from '../runtime/start/flat-game';
import { runningTrain } from './set-piece-members';

/** The page stands still while it is stepped: not for longer than this, s. */
const LONGEST_ADVANCE = 60;
const STEPS_PER_SECOND = 60;

/** The worlds, the ways between them, and time. */
export function layerMembers(game: FlatGame) {
  const { layers, travel, run, physics, frame, helicopter } = game;

  /** Steps exactly as the frame loop does, but draws nothing and asks neither for pause nor for the frozen flag. */
  function advance(seconds: number, goesOn: () => boolean): void {
    const steps = Math.min(seconds, LONGEST_ADVANCE) * STEPS_PER_SECOND;
    for (let step = 0; step < steps && goesOn(); step++) layers.step(FIXED_STEP, game.surfaceStep.step);
  }

  function advanceWorld(layer: FurtherLayer, seconds: number, goesOn = () => !run.ended) {
    advance(seconds, () => layers.isAt(layer) && goesOn());
    return layers[layer]?.state();
  }

  return {
    worldLayers() {
      const train = runningTrain(game)?.cars[0];
      return {
        ...layers.state(),
        surfaceTime: physics.world.time,
        surfaceBodies: physics.world.bodies.length,
        surfaceTrain: train && toTriple(train.pos),
        graphics: graphicsInfo(game),
        gate: game.gate?.snapshot(),
        lower: layers.lower?.state() ?? null,
        cell: layers.cell?.state() ?? null,
        planet: layers.planet?.state() ?? null,
        globe: layers.globe?.state() ?? null,
        missions: game.missions.worlds.state(),
      };
    },

    enterUnderworld: () => travel.enterUnderworld(),
    enterCellWorld: () => travel.enterCellWorld(),
    enterCellPlanet: () => travel.enterCellPlanet(),
    enterArcadeGlobe: () => travel.enterArcadeGlobe(),
    exitUnderworld: () => travel.exitUnderworld(),
    exitCellWorld: () => travel.exitCellWorld(),
    exitCellPlanet: () => travel.exitCellPlanet(),
    exitArcadeGlobe: () => travel.exitArcadeGlobe(),

    landAirlift: () => helicopter.airlift?.land() ?? false,
    airlift: () => helicopter.airlift?.state?.() ?? null,

    freezeSimulation(on: unknown) {
      frame.simulationFrozen = Boolean(on);
    },

    advanceSim(seconds: number) {
      advance(seconds, () => !run.ended && !game.replays.active);
      return game.arcade.state();
    },
    globeAdvance: (seconds: number) => advanceWorld('globe', seconds),
    planetAdvance: (seconds: number) => advanceWorld('planet', seconds),
    cellAdvance: (seconds: number) => advanceWorld('cell', seconds),
    /** Goes on after the run: what the tank's loss leads to down there can be watched. */
    lowerAdvance: (seconds: number) => advanceWorld('lower', seconds, () => true),
  };
}
