/*
 * Plays a scripted battle on the cell planet and, in two scenes of their own, the single steps in
 * which things break. In the battle `play` sets controls and aim off the clock and reports whether
 * to shoot; the timed step then fires and advances the game. In the breaking scenes each `prepare`
 * lets time pass and strikes anew, so each timed step has fresh damage to work through.
 */
import type { Vector3 } from 'three';
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { putDown, steerTo } from '../../tests/play/bots/threat-bot';
import { OPERATION, type PlanetGame, planetGame } from '../../tests/play/games/planet-game';
import type { Scene, Stage } from '../scene';

/** The step at which each act ends. */
const ENDS = { fight: 720, drive: 1620, carrier: 2100, laser: 2400, trap: 3600 };
/** Steps between two shots. */
const CADENCE = 60;
/** Before something is broken, s. */
const CALM = 2;
const DEADLY = 1e4;
const TREES = 30;

/** Sets the controls for a step; true when the gun is to fire in it. */
function play(at: PlanetGame, step: number): boolean {
  // The acts follow one another by step number, and the first three return early. A shot is due in
  // steps 0, 60, 120 and so on, and aiming is tried only then. It goes off only if there is a mark
  // and `aimAt` returns true.
  const { game, world, planet } = at;
  const { player } = game;
  const carrier = planet.traffic.entities[0]!;
  const { devourer } = planet;
  const isDue = step % CADENCE === 0;
  const aimAt = (mark: Vector3 | undefined): boolean => mark !== undefined && world.aimAt(mark);
  game.input.keys.KeyL = step >= ENDS.carrier && step < ENDS.laser;
  if (step < ENDS.fight) {
    return (
      isDue &&
      aimAt(
        planet.targetSearch
          .list(false)
          .find(({ kind, alive }) => alive && kind === 'infected-tank')
          ?.aimPoint(),
      )
    );
  }
  // Here the gun fires at a fixed elevation without aiming, so each due shot goes off.
  if (step < ENDS.drive) {
    steerTo(at, planet.pumps.entities[0]!.pos);
    player.elev = 0.5;
    return isDue;
  }
  // Step 1620 is also a due step, so the tank is put down and the gun aimed at the carrier within
  // the same call.
  if (step === ENDS.drive) putDown(at, carrier.pos, planet.traffic.predict(carrier.id, 3)?.position ?? player.pos);
  if (step < ENDS.carrier) return isDue && aimAt(planet.traffic.predict(carrier.id, 0.5)?.position);
  // No return here: while L is held, the lines about the devourer below apply as well.
  if (step < ENDS.laser) player.elev = -0.2;
  if (step === ENDS.laser) putDown(at, devourer.home.point(0, -50), devourer.home.position);
  if (devourer.phase === 'breached') steerTo(at, devourer.exit.ground);
  return isDue && devourer.phase === 'inside' && aimAt(devourer.exit.aimPoint());
}

async function battle(): Promise<Stage> {
  const at = await planetGame(OPERATION);
  const { game, world, planet } = at;
  game.godMode.set(true);
  let step = 0;
  let fires = false;
  return {
    stages: world.stages,
    prepare() {
      // Clears the reload before each step, so the script's cadence alone sets the pace of the
      // shots.
      game.player.reload = 0;
      fires = play(at, step++);
    },
    step() {
      if (fires) world.fire();
      game.layers.step(FIXED_STEP, game.surfaceStep.step);
    },
    result: () => [...game.player.pos, planet.effects.created, planet.blasts.blastEvents.length],
  };
}

/** Each timed step is the one in which what `strike` has hit breaks up. */
async function breaking(strike: (at: PlanetGame) => void): Promise<Stage> {
  const at = await planetGame(OPERATION);
  const { game, planet } = at;
  game.godMode.set(true);
  return {
    prepare() {
      // Time must pass before the strike, not after it, or the breaking up would happen off the
      // clock.
      at.pass(CALM);
      strike(at);
    },
    step: () => game.layers.step(FIXED_STEP, game.surfaceStep.step),
    result: () => [planet.effects.created, ...planet.effects.items.flatMap(({ pos }) => [...pos])],
  };
}

function wreckTank({ planet }: PlanetGame): void {
  const raider = planet.raiders.entities.find(({ alive }) => alive);
  // Each timed step uses up a living raider, so the scene's three steps need three; running out
  // stops the bench instead of timing an empty step.
  if (!raider) throw new Error('No raider is left to wreck');
  raider.hit(DEADLY);
}

function fellTrees({ planet: { interactables, terrain } }: PlanetGame): void {
  // Twice the radius about the centre takes in the whole surface.
  const props = interactables.queryAt(terrain.center, 2 * terrain.radius);
  const standing = props.filter(({ kind, falling }) => kind === 'planet-tree' && !falling);
  // Five steps fell up to 150 trees. If fewer than thirty stand, fewer fall, without an error.
  for (const tree of standing.slice(0, TREES)) tree.hit(DEADLY);
}

export const BREAKING = { tank: "a tank's wreck on the cell planet", trees: 'thirty trees fall on the cell planet' };

export const scenes: Scene[] = [
  { name: 'battle on the cell planet', phases: [{ name: 'a step', steps: ENDS.trap }], build: battle },
  { name: BREAKING.tank, phases: [{ name: 'that step', steps: 3 }], build: () => breaking(wreckTank) },
  { name: BREAKING.trees, phases: [{ name: 'that step', steps: 5 }], build: () => breaking(fellTrees) },
];
