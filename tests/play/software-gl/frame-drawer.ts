import { type Camera, type Mesh, type Object3D, type Scene, Texture } from 'three';
import { createGameRenderer } from '../../../src/engine/rendering/game-renderer';
import { shaderClocks } from '../compiled-shaders';
import { expectKnown, INK } from '../picture';
import { softwareCanvas } from './software-context';

/** Of a frame, in letters. */
const [COLUMNS, ROWS] = [40, 14];
/** Pixels of a letter. */
const [ACROSS, DOWN] = [3, 4];
/** From dark to bright: a 64th of red, green or blue. */
const SHADES = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+-';
/** On all clocks of the shaders, s. */
const MOMENT = 7;
/** Letters whose colour may differ: whatever drives or flies has moved on. */
const SLIPS = 8;

/** Draws frames as the player sees them: with the game's own renderer, its shaders, shadows and air. */
export class FrameDrawer {
  private readonly screen = softwareCanvas(ACROSS * COLUMNS, DOWN * ROWS);
  readonly renderer = createGameRenderer(this.screen);

  /**
   * Compares a frame with the known one: how bright it is, for whoever reads it, and beside that its red, green and blue,
   * of which already a twentieth more or less is another colour.
   */
  async expectFrame(name: string, scene: Scene, camera: Camera, slips = SLIPS): Promise<void> {
    const emptyPictures = fillPictures(scene);
    // Leaves and waves are always met at the same moment, however long the game has run.
    const clocks = shaderClocks(scene).map(({ clock }) => ({ clock, before: clock.value }));
    for (const { clock } of clocks) clock.value = MOMENT;
    this.renderer.render(scene, camera);
    emptyPictures();
    for (const { clock, before } of clocks) clock.value = before;
    const frame = inLetters(this.screen.readScreen());
    await expectKnown(`frames/${name}`, frame, (known) => countStrange(frame, known) <= slips);
  }
}

/**
 * The pictures that the page fetches are plain here: it would take longer to draw them than all the rest. Answers how to
 * take them away again.
 */
export function fillPictures(scene: Object3D): () => void {
  const filled = new Set<Texture>();
  scene.traverse((node) => {
    for (const material of [(node as Mesh).material ?? []].flat()) {
      for (const picture of Object.values(material)) {
        if (picture instanceof Texture && picture.name && !picture.image) filled.add(picture);
      }
    }
  });
  for (const picture of filled) {
    picture.image = { width: 1, height: 1, data: new Uint8Array([190, 205, 215, 255]) };
    picture.needsUpdate = true;
  }
  return () => {
    for (const picture of filled) Object.assign(picture, { image: null, version: 0 });
  };
}

function inLetters(pixels: Uint8ClampedArray): string {
  const meanOf = (row: number, column: number, channel: number): number => {
    let sum = 0;
    for (let pixel = 0; pixel < ACROSS * DOWN; pixel++) {
      const [x, y] = [column * ACROSS + (pixel % ACROSS), row * DOWN + Math.floor(pixel / ACROSS)];
      sum += pixels[4 * (y * ACROSS * COLUMNS + x) + channel]!;
    }
    return sum / (256 * ACROSS * DOWN);
  };
  const rows = Array.from({ length: ROWS }, (_, row) => {
    const colours = Array.from({ length: COLUMNS }, (_, column) =>
      [0, 1, 2].map((channel) => meanOf(row, column, channel)),
    );
    const seen = colours.map(
      ([red, green, blue]) => INK[Math.floor((0.3 * red! + 0.59 * green! + 0.11 * blue!) * INK.length)],
    );
    const parts = [0, 1, 2].map((channel) =>
      colours.map((colour) => SHADES[Math.floor(64 * colour[channel]!)]).join(''),
    );
    return [seen.join(''), ...parts].join(' ');
  });
  return rows.join('\n');
}

function countStrange(frame: string, known: string): number {
  const [shades, others] = [frame, known].map((text) =>
    text.split('\n').flatMap((row) => [...row.slice(COLUMNS)].map((letter) => SHADES.indexOf(letter))),
  ) as [number[], number[]];
  const strange = new Set<number>();
  const width = 3 * (COLUMNS + 1);
  for (const [at, shade] of shades.entries()) {
    const isSame = Math.abs(shade - (others[at] ?? 64)) < 2;
    if (!isSame) strange.add(Math.floor(at / width) * COLUMNS + (at % (COLUMNS + 1)));
  }
  return strange.size;
}
