import type { Vector3 } from 'three';
import { MINIMAP_SIZE } from '../../src/engine/rendering/minimap-player';
import type { FlatGame } from '../../src/engine/runtime/start/flat-game';
import type { FakeHost } from './fake-host';
import type { FakePage } from './fake-page';

/** The middle of the picture is 0, its edges are -1 and 1, up is positive. */
export interface ScreenPlace {
  readonly x: number;
  readonly y: number;
}

/** A mark of the minimap, in px from the map's middle; up is positive. */
export interface MapMark extends ScreenPlace {
  readonly colour: string;
  /** px across. */
  readonly size: number;
}

/** Something that the camera sees. */
export interface Sighting {
  readonly kind: string;
  /** Its middle in the world, as a player judges it from the picture. */
  readonly at: Vector3;
  /** As it moved from the last frame to this one, m/s. */
  readonly motion: Vector3;
}

/** What a world tells of itself, for the camera to see or not. */
export interface VisibleWorld<Thing extends { readonly kind: string }> {
  things(): Iterable<Thing>;
  middle(thing: Thing): Vector3;
  /** Something stands between the camera and the thing's middle. */
  isCovered(camera: Vector3, middle: Vector3, thing: Thing): boolean;
}

/** All that a player knows of the world that he is in. Whoever plays by it alone shows that it can be won. */
export class Screen<Thing extends { readonly kind: string }> {
  /** Of the last frame. */
  marks: readonly MapMark[] = [];
  sightings: readonly Sighting[] = [];
  private known = new Map<Thing, Vector3>();

  constructor(
    private readonly at: { readonly game: FlatGame; readonly host: FakeHost },
    private readonly world: VisibleWorld<Thing>,
  ) {}

  /** Draws a frame, so many seconds after the last one. In between nothing new is seen. */
  draw(seconds: number): void {
    const { frame, layers, stage } = this.at.game;
    frame.frameDelta = seconds;
    layers.render(stage.renderer, stage.camera, 0, () => undefined);
    this.marks = readMinimap((context) => layers.current?.drawMini(context, MINIMAP_SIZE));
    this.look(seconds);
  }

  /** What an element of the page says. */
  text(id: string): string {
    return this.at.host.page.texts.get(id) ?? '';
  }

  place(id: string): ScreenPlace | undefined {
    return placeOnPage(this.at.host.page, id);
  }

  private look(seconds: number): void {
    const { camera } = this.at.game.stage;
    const { world, known } = this;
    const sightings: Sighting[] = [];
    this.known = new Map();
    for (const thing of world.things()) {
      const at = world.middle(thing);
      const { x, y, z } = at.clone().project(camera);
      if (Math.max(Math.abs(x), Math.abs(y), Math.abs(z)) > 1 || world.isCovered(camera.position, at, thing)) continue;
      const motion = at.clone().sub(known.get(thing) ?? at);
      sightings.push({ kind: thing.kind, at, motion: motion.divideScalar(seconds) });
      this.known.set(thing, at);
    }
    this.sightings = sightings;
  }
}

/** Where a marker or the crosshair stands, unless it is hidden. */
export function placeOnPage({ shown, styles }: FakePage, id: string): ScreenPlace | undefined {
  const [x, y] = styles.get(`${id} transform`)?.match(/-?[\d.]+(?=dv)/g) ?? [];
  return shown.get(id) === false || !x || !y ? undefined : { x: Number(x) / 50, y: -Number(y) / 50 };
}

/** The dots, squares and frames of a minimap and the tank's view, each with the colour in which it was drawn. */
export function readMinimap(draw: (context: CanvasRenderingContext2D) => void): MapMark[] {
  const marks: MapMark[] = [];
  const half = MINIMAP_SIZE / 2;
  let origin = { x: half, y: half };
  let arc: Omit<MapMark, 'colour'> | undefined;
  const mark = (colour: string): void => {
    if (arc) marks.push({ ...arc, colour });
  };
  const pen = {
    fillStyle: '',
    strokeStyle: '',
    beginPath: () => (arc = undefined),
    translate: (x: number, y: number) => (origin = { x: half - x, y: half - y }),
    restore: () => (origin = { x: half, y: half }),
    arc: (x: number, y: number, radius: number) => (arc = { x: x - origin.x, y: origin.y - y, size: 2 * radius }),
    fill: () => mark(pen.fillStyle),
    stroke: () => mark(pen.strokeStyle),
    fillRect: (x: number, y: number, width: number, height: number) =>
      marks.push({ x: x + width / 2 - half, y: half - y - height / 2, size: width, colour: pen.fillStyle }),
    strokeRect: (x: number, y: number, width: number, height: number) =>
      marks.push({ x: x + width / 2 - half, y: half - y - height / 2, size: width, colour: pen.strokeStyle }),
  };
  const context = new Proxy<object>(pen, { get: (target, name) => Reflect.get(target, name) ?? (() => undefined) });
  draw(context as CanvasRenderingContext2D);
  // The canvas cuts off what lies beyond its edge.
  return marks.filter(({ x, y }) => Math.max(Math.abs(x), Math.abs(y)) < half);
}
