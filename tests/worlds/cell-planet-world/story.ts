import type { Vector3 } from 'three';
import { expect, vi } from 'vitest';
import { MINIMAP_SIZE } from '../../../src/engine/rendering/minimap-player';
import { airView } from '../../play/air-film';
import type { PlanetGame } from '../../play/games/planet-game';
import { GraphicsCard } from '../../play/graphics-card';
import { litView } from '../../play/lit-view';
import { expectPicture } from '../../play/picture';
import { placeOnPage, readMinimap } from '../../play/screen';
import { SightBounds } from '../../play/sight-bounds';

/** By day. */
const EXPOSURE = 1.6;
/** m: as far as the horizon, and from orbit the whole planet. */
const REACH = { ground: 130, orbit: 900 };
/** m */
const AIR_LETTER = 0.4;
/** Letters of a whole film that may be strange. */
const SLIPS = 12;
/** A thing of about its own brightness would be lost on it. */
const LAND =
  /^(cell-membrane|undergrowth|miniature-forests|moving-planet-clouds|flowing-river|cell-planet-districts|cell-planet-life-motion|far-view|cell-geographic-render-chunks)$/;
const SOUNDS = ['tone', 'shot', 'boom', 'nuclearSound', 'enemyGunSound', 'collapseSound'] as const;
const BUTTONS =
  /^(planet-activity-action|planet-atlas-toggle|cell-planet-(sight|camera|suppress|repair|harvest|laser))$/;

/** From where, and where to. */
export type Shot = readonly [eye: Vector3, target: Vector3];

/**
 * What a player sees, reads and hears from one moment to the next. The pictures are held against the known ones as any
 * others; what is read and heard must be the same but for its numbers.
 */
export class Story {
  private readonly views: string[] = [];
  private readonly lines: string[] = [];
  private readonly news: string[] = [];
  private readonly bounds = new SightBounds(1);
  private readonly card = new GraphicsCard(1);
  /** s */
  private noted = 0;

  constructor(private readonly at: PlanetGame) {
    const { ctx } = at.world;
    for (const sound of SOUNDS) vi.spyOn(ctx, sound).mockImplementation(() => void this.hear(`(${sound})`));
    vi.spyOn(ctx, 'message').mockImplementation((text) => this.hear(text));
    vi.spyOn(ctx, 'reward').mockImplementation((points, text) => void this.news.push(`${text} +${points}`));
    vi.spyOn(ctx, 'damage').mockImplementation((hull, reason) => {
      const wound = `УРОН ${hull > 30 ? '> 30' : '< 30'}: ${reason}`;
      if (!this.news.includes(wound)) this.news.push(wound);
      return undefined;
    });
    vi.spyOn(ctx.hitReport, 'show').mockImplementation((_, title) => this.hear(title));
  }

  /** The next frame: as the camera takes it, or from elsewhere, and then without the land. */
  note(moment: string, shot?: Shot, hasLand = !shot): void {
    const { host, world, planet, camera, draw } = this.at;
    const render = vi.spyOn(planet.drawer, 'render').mockImplementation(() => {
      this.bounds.draw(planet.scene);
      const land = planet.scene.children.filter(({ name, visible }) => !hasLand && visible && LAND.test(name));
      for (const node of land) node.visible = false;
      this.card.draw(planet.scene);
      const reach = REACH[world.atlas.active ? 'orbit' : 'ground'];
      this.views.push(`${moment}\n${litView(planet.scene, camera, { exposure: EXPOSURE, reach })}`);
      for (const node of land) node.visible = true;
    });
    if (shot) world.inspection = { position: shot[0], target: shot[1] };
    draw();
    world.inspection = null;
    render.mockRestore();

    const { page } = host;
    const read = (id: string): string[] => (page.shown.get(id) === false ? [] : [page.texts.get(id) ?? '']);
    const panel = ['heading', 'terrain', 'orbit', 'encounter', 'hint'];
    const buttons = page.buttons.filter((id) => BUTTONS.test(id)).concat('cell-planet-laser');
    const moods = ['danger', 'receptor', 'film-danger'].map((mood) =>
      page.attributes.get(`cell-planet-panel${mood === 'danger' ? '-encounter' : ''} data-${mood}`),
    );
    const atlas = [...page.texts].filter(([id]) => world.atlas.active && id.startsWith('planet-atlas'));
    const words: string[] = [];
    const marks = readMinimap((context) => {
      world.drawMini(Object.assign(context, { fillText: (text: string) => words.push(text) }), MINIMAP_SIZE);
    }).map(({ colour }) => colour);
    const counts = [...new Set(marks)]
      .sort()
      .map((colour) => `${marks.filter((other) => other === colour).length}x${colour}`);
    const told = [
      ...panel.flatMap((line) => read(`cell-planet-panel-${line}`)),
      buttons
        .flatMap((id) =>
          read(id).map((text) => (page.attributes.get(`${id} disabled`) === '' ? `(${text})` : `[${text}]`)),
        )
        .join(' '),
      ...atlas.map(([id, text]) => (page.attributes.get(`${id} aria-pressed`) === 'true' ? `[[${text}]]` : text)),
      `вид: ${moods.join(' ')}`,
      placeOnPage(page, 'planet-activity-marker') ? `знак: ${page.texts.get('planet-activity-marker')}` : '',
    ];
    const lines = [
      ...told.filter(Boolean).map(withoutNumbers),
      ...this.news.splice(0),
      `карта: ${words.map(withoutNumbers)} ${counts.join(' ')}`,
    ];
    const waited = planet.clock.time - this.noted;
    this.noted = planet.clock.time;
    this.lines.push(
      `${moment}, after about ${2 ** Math.round(Math.log2(waited || 0.01))} s`,
      ...lines.map((line) => `  ${line}`),
    );
  }

  /** Flash, smoke and spray round a place. */
  noteAir(moment: string, place: Vector3): void {
    const up = place.clone().normalize();
    this.views.push(`${moment}\n${airView(this.at.planet.scene, place, { up, letter: AIR_LETTER })}`);
  }

  async end(name: string): Promise<void> {
    vi.restoreAllMocks();
    expect([...this.bounds.lost, ...this.card.outdated]).toEqual([]);
    await expectPicture(`planet/${name}-film`, this.views.join('\n\n'), SLIPS);
    await expect(this.lines.join('\n')).toMatchFileSnapshot(`../../pictures/planet/${name}-told.txt`);
  }

  private hear(news: string): void {
    const line = withoutNumbers(news);
    if (!this.news.includes(line)) this.news.push(line);
  }
}

const withoutNumbers = (line: string): string => line.replace(/\d+([.,]\d+)?/g, '#');
