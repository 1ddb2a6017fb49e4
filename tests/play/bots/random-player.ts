import { ammoCycle } from '../../../src/catalogues/ammunition';
import { findNaN, type WholeGame } from '../games/whole-game';

/** Every key of the game but the pause's; forward twice, so that he gets somewhere. */
const KEYS = [...'WWASDFLETCOMVBGNQR']
  .map((letter) => `Key${letter}`)
  .concat('Space', 'ShiftLeft', 'AltLeft', 'Equal', 'Minus');
/** These begin another run, or lead to another page or world. */
const LEAVING_BUTTONS = [
  'startBtn',
  'cell-portal',
  'cell-world-action',
  'underworld-action',
  'arcade-globe-panel-exit',
];
/** No world reaches so far from its middle, m: a body out there is falling for ever. */
const NOWHERE = 3000;

/** Hammers on keys and buttons, swings the gun and fires every round in turn. Returns what has gone wrong. */
export async function playAtRandom(whole: WholeGame, seconds: number, seed: number): Promise<string[]> {
  const { game, host, tank, key, play } = whole;
  const { publicGame: controls, player, layers } = game;
  let state = seed;
  const random = (): number => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
  const anyOf = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  let shots = 0;
  const act = (): void => {
    if (random() < 0.4) key(anyOf(KEYS), random() < 0.4);
    if (random() < 0.02) host.page.press(anyOf(host.page.buttons.filter((id) => !LEAVING_BUTTONS.includes(id))));
    if (random() < 0.05) host.events.dispatchEvent(Object.assign(new Event('wheel'), { deltaY: random() - 0.5 }));
    // A replay holds the game until it is closed.
    if (random() < 0.05) controls.closeReplay();
    if (random() < 0.2) controls.aim(400 * random() - 200, 120 * random() - 60);
    if (player.reload > 0) return;
    controls.ammo(ammoCycle[shots % ammoCycle.length]!);
    controls.fire(false);
    if (player.reload > 0 && ++shots % 5 === 0) controls.fire(true);
  };

  const faults = new Set<string>();
  for (let time = 0; time < seconds; time += 5) {
    await play(5, act);
    for (const path of findNaN({ game: controls.state(), worlds: tank.worldLayers(), apocalypse: tank.apocalypse() }))
      faults.add(`NaN at ${path}`);
    for (const { position, gameEntity } of (layers.current ?? game).physics.world.bodies)
      if (!(position.length() < NOWHERE)) faults.add(`a body of ${gameEntity?.kind} is lost`);
    const { matrixWorld, near, far } = game.stage.camera;
    if (findNaN(matrixWorld.elements).length > 0 || near >= far) faults.add('the camera is lost');
  }
  for (const code of KEYS) key(code, false);
  if (shots === 0) faults.add('the gun never fired');
  return [...faults, ...game.journal.state().entries.map((entry) => JSON.stringify(entry))];
}
