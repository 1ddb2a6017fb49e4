import { describe, expect, test } from 'vitest';
import { type PlanetGame, planetGame } from '../../../play/games/planet-game';

/** What panel and hints offer on arrival: its button, its key, and what the player sees when it works. */
const OFFERS: Readonly<Record<string, { button?: string; key: string; works(at: PlanetGame): unknown }>> = {
  'the orbital sight': {
    button: 'cell-planet-sight',
    key: 'KeyO',
    works({ world, planet, pass }) {
      world.fire();
      const { round, initial } = planet.gunnery.shots.latest!;
      pass(12);
      return initial === 'orbit' && round.alive;
    },
  },
  'the view from orbit': {
    button: 'planet-atlas-toggle',
    key: 'KeyM',
    works: ({ host, world }) => host.page.shown.get('planet-atlas-panel') && world.toggleAtlas(),
  },
  'another view': {
    button: 'cell-planet-camera',
    key: 'KeyC',
    works({ game, world, camera, draw }) {
      draw();
      const height = camera.position.length() - game.player.pos.length();
      for (let press = 0; press < 2; press++) world.cycleCamera();
      return height > 40;
    },
  },
  driving: { key: 'KeyW', works: ({ game, pass }) => pass(1.5) ?? game.player.sp > 2 },
  'the laser': {
    key: 'KeyL',
    works: ({ world, pass }) => pass(4, () => world.laser.phase === 'pulse') ?? world.laser.phase === 'pulse',
  },
  "the shell's camera": {
    key: 'KeyV',
    works({ game, world, planet, pass, draw }) {
      pass(4);
      game.player.elev = 0.6;
      world.fire();
      pass(0.5, draw);
      return planet.cameras.director.following;
    },
  },
};

describe.each([3333, 17, 31337])('on arrival on map %i', (code) => {
  test('every button and key that is offered works', async () => {
    const at = await planetGame(`mode=sandbox&world=classic&seed=${code}`);
    const { host, pass, draw } = at;
    const key = (type: 'keydown' | 'keyup', pressed: string): void => {
      host.events.dispatchEvent(Object.assign(new Event(type), { code: pressed }));
    };
    pass(1);
    draw();
    const offered = host.page.buttons.filter(
      (id) => /^(cell-planet-|planet-activity-|planet-atlas-toggle)/.test(id) && host.page.shown.get(id) !== false,
    );
    expect(offered).toEqual(Object.values(OFFERS).flatMap(({ button = [] }) => button));
    expect(host.page.texts.get('cell-planet-panel-encounter')).toMatch(/^Заражённый дозор · . \d+ м · Уничтожь/);

    for (const [name, { button, key: pressed, works }] of Object.entries(OFFERS)) {
      if (button) {
        host.page.press(button);
        expect(works(at), `the button for ${name}`).toBe(true);
      }
      pass(2);
      key('keydown', pressed);
      expect(works(at), `the key for ${name}`).toBe(true);
      key('keyup', pressed);
    }
  });
});
