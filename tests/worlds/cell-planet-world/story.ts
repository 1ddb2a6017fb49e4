import { type Camera, type Object3D, Sprite, Vector3 } from 'three';
import { expect, vi } from 'vitest';
import { MINIMAP_SIZE } from '../../../src/engine/rendering/minimap-player';
import { airView } from '../../play/air-film';
import { Dials } from '../../play/dials';
import { findOddGaits } from '../../play/gaits';
import type { PlanetGame } from '../../play/games/planet-game';
import { GraphicsCard } from '../../play/graphics-card';
import { litView } from '../../play/lit-view';
import { expectKnown, expectPicture } from '../../play/picture';
import { placeOnPage, readMinimap } from '../../play/screen';
import { SightBounds } from '../../play/sight-bounds';
import { FrameDrawer } from '../../play/software-gl/frame-drawer';

/** By day. */
const EXPOSURE = 1.6;
/** m: as far as the horizon, and from orbit the whole planet. */
const REACH = { ground: 130, orbit: 900 };
/** m */
const AIR_LETTER = 0.4;
/** Letters of a whole film that may be strange. */
const SLIPS = 12;
const drawer = new FrameDrawer();
/** A thing of about its own brightness would be lost on it. */
const LAND =
  /^(cell-membrane|undergrowth|miniature-forests|moving-planet-clouds|flowing-river|cell-planet-districts|cell-planet-life-motion|far-view|cell-geographic-render-chunks)$/;
/** It changes with every look, or breathes by itself on the other side of the hill. */
const BEHIND = /^(far-view|neuron)/;
const BREATHING = /^(far-view|neuron|pump)/;
/** px */
const SCREEN_HEIGHT = 720;
const SOUNDS = ['tone', 'shot', 'boom', 'nuclearSound', 'enemyGunSound', 'collapseSound'] as const;
/** So much may a figure change before the player is told something else. */
const SLACK = { plain: 0.35, share: 0.15 };
const BUTTONS =
  /^(planet-activity-action|planet-atlas-toggle|cell-planet-(sight|camera|suppress|repair|harvest|laser))$/;

/** From where, and where to. */
export type Shot = readonly [eye: Vector3, target: Vector3];

/**
 * What a player sees, reads and hears from one moment to the next. The pictures are held against the known ones as any
 * others; what is read and heard must be the same, with figures of about the same size.
 */
export class Story {
  private readonly views: string[] = [];
  private readonly lines: string[] = [];
  private readonly news: string[] = [];
  /** By what has taken them, hull points. */
  private readonly wounds = new Map<string, number>();
  private readonly stood = new Vector3();
  private readonly bounds = new SightBounds(1);
  private readonly card = new GraphicsCard(1);
  private readonly dials: Dials;
  private readonly oddGaits = new Set<string>();
  /** s */
  private noted = 0;

  constructor(private readonly at: PlanetGame) {
    const { ctx } = at.world;
    this.stood.copy(ctx.player.pos);
    this.dials = new Dials(at.planet.scene);
    for (const sound of SOUNDS)
      vi.spyOn(ctx, sound).mockImplementation((...told: unknown[]) => this.hearSound(sound, told));
    vi.spyOn(ctx, 'message').mockImplementation((text) => this.hear(text));
    vi.spyOn(ctx, 'reward').mockImplementation((points, text) => void this.news.push(`${text} +${points}`));
    vi.spyOn(ctx, 'damage').mockImplementation((hull, reason) => {
      this.wounds.set(reason, hull + (this.wounds.get(reason) ?? 0));
      return undefined;
    });
    vi.spyOn(ctx.hitReport, 'show').mockImplementation((_, title) => this.hear(title));
  }

  /** The next frame: as the camera takes it, or from elsewhere, and then without the land. */
  note(moment: string, shot?: Shot, hasLand = !shot): void {
    const { game, host, world, planet, camera } = this.at;
    let dials: string[] = [];
    let dots: string[] = [];
    this.takeFrame(shot, () => {
      this.bounds.draw(planet.scene);
      const isAtPump = shot && shot[1].distanceTo(planet.pumps.entities[0]!.pos) < 20;
      dials = this.dials.changes().filter((dial) => !(isAtPump ? BEHIND : BREATHING).test(dial));
      this.dials.meet(planet.scene);
      dots = dotsIn(planet.scene, camera);
      const showLand = hasLand ? undefined : hideAll(planet.scene, LAND);
      this.card.draw(planet.scene);
      const reach = REACH[world.atlas.active ? 'orbit' : 'ground'];
      this.views.push(`${moment}\n${litView(planet.scene, camera, { exposure: EXPOSURE, reach, hasPaths: true })}`);
      showLand?.();
    });
    for (const gait of findOddGaits(this.at)) this.oddGaits.add(gait);

    const { page } = host;
    const read = (id: string): string[] => (page.shown.get(id) === false ? [] : [page.texts.get(id) ?? '']);
    const panel = ['heading', 'terrain', 'orbit', 'encounter', 'hint'];
    const buttons = page.buttons.filter((id) => BUTTONS.test(id)).concat('cell-planet-laser');
    const moods = ['danger', 'receptor', 'film-danger'].map((mood) =>
      page.attributes.get(`cell-planet-panel${mood === 'danger' ? '-encounter' : ''} data-${mood}`),
    );
    moods.push(page.attributes.get('cell-planet-laser data-phase'));
    const atlas = [...page.texts].filter(([id]) => world.atlas.active && id.startsWith('planet-atlas'));
    const words: string[] = [];
    const marks = readMinimap((context) => {
      world.drawMini(Object.assign(context, { fillText: (text: string) => words.push(text) }), MINIMAP_SIZE);
    }).map(({ colour, size, x, y }) => `${colour} ⌀${size.toFixed(0)} ${(x / 10).toFixed(1)} ${(y / 10).toFixed(1)}`);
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
    const { enemies, debris } = world.counts();
    const { pos } = game.player;
    const lines = [
      ...told.filter(Boolean),
      ...this.news.splice(0),
      ...[...this.wounds].map(([reason, hull]) => `УРОН ${hull.toFixed(1)}: ${reason}`),
      `карта: ${words}; ${marks.join(', ')}`,
      `врагов ${enemies}, обломков ${debris}, танк сдвинулся на ${pos.distanceTo(this.stood).toFixed(1)} м`,
      ...dots,
      ...dials,
    ];
    this.wounds.clear();
    this.stood.copy(pos);
    const waited = planet.clock.time - this.noted;
    this.noted = planet.clock.time;
    this.lines.push(`${moment}, after ${waited.toFixed(1)} s`, ...lines.map((line) => `  ${line}`));
  }

  /** Flash, smoke and spray round a place. */
  noteAir(moment: string, place: Vector3): void {
    const up = place.clone().normalize();
    this.views.push(`${moment}\n${airView(this.at.planet.scene, place, { up, letter: AIR_LETTER })}`);
  }

  /** How the game's own shaders paint something in the next frame. Behind it is nothing but the dark. */
  async paint(name: string, shot: Shot): Promise<void> {
    const { scene, sky } = this.at.planet;
    await this.drawFrame(name, shot, () => {
      scene.background = sky.fallback;
      return hideAll(scene, LAND);
    });
  }

  /** How they paint all that the player's own camera sees, through its air and under its sky. */
  async paintView(name: string): Promise<void> {
    // The undergrowth takes some frames to grow.
    for (let frame = 0; frame < 12; frame++) this.at.draw();
    await this.drawFrame(name);
  }

  async end(name: string): Promise<void> {
    vi.restoreAllMocks();
    expect([...this.bounds.lost, ...this.card.outdated, ...this.oddGaits]).toEqual([]);
    await expectPicture(`planet/${name}-film`, this.views.join('\n\n'), SLIPS);
    const told = this.lines.join('\n');
    await expectKnown(`planet/${name}-told`, told, (known) => isSameNews(told, known));
  }

  /** `prepare` answers how to take back what it has changed. */
  private async drawFrame(name: string, shot?: Shot, prepare?: () => () => void): Promise<void> {
    const { planet, camera } = this.at;
    let frame: Promise<void> | undefined;
    this.takeFrame(shot, () => {
      const takeBack = prepare?.();
      // A slow machine takes longer over it.
      planet.gunnery.preview.line.visible = false;
      frame = drawer.expectFrame(`planet-${name}`, planet.scene, camera);
      takeBack?.();
    });
    await frame;
  }

  /** `look` is called when everything has its place. */
  private takeFrame(shot: Shot | undefined, look: () => void): void {
    const { world, planet, draw } = this.at;
    const render = vi.spyOn(planet.drawer, 'render').mockImplementation(look);
    if (shot) world.inspection = { position: shot[0], target: shot[1] };
    draw();
    world.inspection = null;
    render.mockRestore();
  }

  private hear(news: string): void {
    if (!this.news.some((line) => withoutFigures(line) === withoutFigures(news))) this.news.push(news);
  }

  /** With all that it is told: a place by how far it is from the tank. */
  private hearSound(name: string, told: readonly unknown[]): void {
    const parts = told.flatMap((part) => {
      if (typeof part === 'number') return part.toFixed(1);
      return part instanceof Vector3 ? `${part.distanceTo(this.at.game.player.pos).toFixed(1)} м` : (part ?? []);
    });
    this.hear(`(${[name, ...parts].join(' ')})`);
  }
}

/** Of what lies in the scene itself, by name. Answers how to show it again. */
function hideAll({ children }: Object3D, names: RegExp): () => void {
  const hidden = children.filter(({ name, visible }) => visible && names.test(name));
  for (const node of hidden) node.visible = false;
  return () => {
    for (const node of hidden) node.visible = true;
  };
}

/** What marks a place for the eye, and how large the largest of each kind is on the screen. */
function dotsIn(scene: Object3D, { position: eye, projectionMatrix }: Camera): string[] {
  const heights = new Map<string, number>();
  scene.traverseVisible((node) => {
    if (!(node instanceof Sprite)) return;
    const away = node.getWorldPosition(new Vector3()).distanceTo(eye);
    const height = (SCREEN_HEIGHT * projectionMatrix.elements[5]! * node.scale.y) / (2 * away);
    const name = node.parent!.name;
    heights.set(name, Math.max(height, heights.get(name) ?? 0));
  });
  return [...heights].map(([name, height]) => `${name} метит ${height.toFixed(0)} px`);
}

/** Not those of a colour. */
const FIGURE = /(?<![\w#.])-?\d+([.,]\d+)?/g;
const withoutFigures = (text: string): string => text.replace(FIGURE, '#');
const figuresOf = (text: string): number[] =>
  [...text.matchAll(FIGURE)].map(([figure]) => Number(figure.replace(',', '.')));

/** With figures of about the same size. */
export function isSameNews(told: string, known: string): boolean {
  const others = figuresOf(known);
  const isNear = (figure: number, index: number): boolean => {
    const other = others[index]!;
    return Math.abs(figure - other) <= SLACK.plain + SLACK.share * Math.max(Math.abs(figure), Math.abs(other));
  };
  return withoutFigures(told) === withoutFigures(known) && figuresOf(told).every(isNear);
}
