import type { Vector3 } from 'three';
import { FIXED_STEP } from '../../src/engine/runtime/frame/frame-state';
import { OPERATION, type PlanetGame, planetGame } from '../../tests/worlds/cell-planet-world/shell/planet-game';
import { putDown, steerTo } from '../../tests/worlds/cell-planet-world/shell/threat-bot';
import type { Scene, Stage } from '../scene';

/** The step at which each act ends. */
const ENDS = { fight: 720, drive: 1620, carrier: 2100, laser: 2400, trap: 3600 };
/** Steps between two shots. */
const CADENCE = 60;

/** Sets the controls for a step; true when the gun is to fire in it. */
function play(at: PlanetGame, step: number): boolean {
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
        planet
          .targets(false)
          .find(({ kind, alive }) => alive && kind === 'infected-tank')
          ?.aimPoint(),
      )
    );
  }
  if (step < ENDS.drive) {
    steerTo(at, planet.pumps.entities[0]!.pos);
    player.elev = 0.5;
    return isDue;
  }
  if (step === ENDS.drive) putDown(at, carrier.pos, planet.traffic.predict(carrier.id, 3)?.position ?? player.pos);
  if (step < ENDS.carrier) return isDue && aimAt(planet.traffic.predict(carrier.id, 0.5)?.position);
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

export const scenes: Scene[] = [
  { name: 'battle on the cell planet', phases: [{ name: 'a step', steps: ENDS.trap }], build: battle },
];
