import { Vector3 } from 'three';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { repairModules } from '../../../../src/engine/combat/damage/tank-combat';
import { putDown } from '../../../play/bots/threat-bot';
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

/** What each of the three does at a receptor where `lost` hull points are missing. Greyed-out buttons are in brackets. */
const AT_RECEPTOR = [
  {
    site: { cleared: false, reserve: 0, atp: 2, lost: 0 },
    reads: ['(Освободи участок)', '(Ремонт · 2 ATP)'],
    does: { E: 'СНАЧАЛА ОСВОБОДИ УЧАСТОК.', take: 'СНАЧАЛА ОСВОБОДИ УЧАСТОК.', mend: 'РЕМОНТ НЕ НУЖЕН.' },
  },
  {
    site: { cleared: false, reserve: 0, atp: 2, lost: 30 },
    reads: ['(Освободи участок)', 'Ремонт · 2 ATP'],
    does: { E: 'ВОССТАНОВЛЕНО +24 КОРПУСА.', take: 'СНАЧАЛА ОСВОБОДИ УЧАСТОК.', mend: 'ВОССТАНОВЛЕНО +24 КОРПУСА.' },
  },
  {
    site: { cleared: true, reserve: 3, atp: 2, lost: 10 },
    reads: ['Забрать +3 ATP · E', 'Ремонт · 2 ATP'],
    does: { E: 'ПОЛУЧЕНО 3 ATP.', take: 'ПОЛУЧЕНО 3 ATP.', mend: 'ВОССТАНОВЛЕНО +10 КОРПУСА.' },
  },
  {
    site: { cleared: true, reserve: 3, atp: 5, lost: 0 },
    reads: ['Забрать +1 ATP · E', '(Ремонт · 2 ATP)'],
    does: { E: 'ПОЛУЧЕНО 1 ATP.', take: 'ПОЛУЧЕНО 1 ATP.', mend: 'РЕМОНТ НЕ НУЖЕН.' },
  },
  {
    site: { cleared: true, reserve: 3, atp: 6, lost: 0 },
    reads: ['(ATP полон)', '(Ремонт · 2 ATP)'],
    does: { E: 'ATP ПОЛОН.', take: 'ATP ПОЛОН.', mend: 'РЕМОНТ НЕ НУЖЕН.' },
  },
  {
    site: { cleared: true, reserve: 3, atp: 6, lost: 10 },
    reads: ['(ATP полон)', 'Ремонт · 2 ATP'],
    does: { E: 'ВОССТАНОВЛЕНО +10 КОРПУСА.', take: 'ATP ПОЛОН.', mend: 'ВОССТАНОВЛЕНО +10 КОРПУСА.' },
  },
  {
    site: { cleared: true, reserve: 0, atp: 1, lost: 10 },
    reads: ['(Запас собран)', '(Ремонт · 2 ATP)'],
    does: { E: 'ДЛЯ РЕМОНТА НУЖНО 2 ATP.', take: 'ЗАПАС УЖЕ СОБРАН.', mend: 'ДЛЯ РЕМОНТА НУЖНО 2 ATP.' },
  },
];
const BUTTONS = { take: 'planet-activity-action', mend: 'cell-planet-repair' };

/** What somebody has who was told so: ATP and hull points more than before. */
function gainOf(told: string): number[] {
  const [atp, hull] = [/ПОЛУЧЕНО (\d+)/, /ВОССТАНОВЛЕНО \+(\d+)/].map((news) => Number(news.exec(told)?.[1] ?? 0));
  return [hull! > 0 ? -2 : atp!, hull!];
}

describe.each([3333, 17, 31337])('on arrival on map %i', (code) => {
  let at: PlanetGame;
  beforeAll(async () => {
    at = await planetGame(`mode=sandbox&world=classic&seed=${code}`);
  });
  const key = (type: 'keydown' | 'keyup', pressed: string): void => {
    at.host.events.dispatchEvent(Object.assign(new Event(type), { code: pressed }));
  };

  test('every button and key that is offered works', () => {
    const { host, pass, draw } = at;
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

  test('what is written at a receptor is what its buttons and E then do', () => {
    const { game, host, world, planet, pass, draw } = at;
    const { player } = game;
    const { metabolism, activities } = planet;
    const [site] = activities.sites;
    const message = vi.spyOn(world.ctx, 'message');
    const press = (what: 'E' | keyof typeof BUTTONS): string => {
      if (what !== 'E') host.page.press(BUTTONS[what]);
      else for (const type of ['keydown', 'keyup'] as const) key(type, 'KeyE');
      return message.mock.lastCall![0];
    };
    const read = (id: string): string => {
      const text = host.page.texts.get(id)!;
      return host.page.attributes.get(`${id} disabled`) === undefined ? text : `(${text})`;
    };
    const stand = (away: number): void => {
      const aside = new Vector3(1, 0.1, 0).cross(site!.position).setLength(away);
      putDown(at, aside.add(site!.position), site!.position);
      pass(0.5);
      draw();
    };
    stand(18);
    expect(host.page.texts.get('cell-planet-panel-hint')).toMatch(/^\d\d м · подъедь к рецептору\.$/);
    for (const what of ['E', 'take', 'mend'] as const) expect(press(what), what).toMatch(/^ПОДЪЕДЬ К РЕЦЕПТОРУ/);

    stand(9);
    repairModules(player);
    for (const { site: state, reads, does } of AT_RECEPTOR) {
      for (const [what, told] of Object.entries(does)) {
        Object.assign(site!, { cleared: state.cleared, reserve: state.reserve });
        metabolism.energy = state.atp;
        player.hp = player.hpMax - state.lost;
        draw();
        const moment = `${what} at ${JSON.stringify(state)}`;
        expect(Object.values(BUTTONS).map(read), moment).toEqual(reads);
        expect(press(what as keyof typeof does), moment).toBe(told);
        const gain = [metabolism.energy - state.atp, player.hp - player.hpMax + state.lost];
        expect(gain, moment).toEqual(gainOf(told));
      }
    }
    message.mockRestore();
  });
});
