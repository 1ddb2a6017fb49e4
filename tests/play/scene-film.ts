import type { Object3D } from 'three';
import { Vector3 } from 'three';
import { vi } from 'vitest';
import type { FlatGame } from '../../src/engine/runtime/start/flat-game';
import { fromLevel } from '../../src/math/attitude';
import type { FakeHost } from './fake-host';
import { litView } from './lit-view';
import { expectKnown, strangers } from './picture';
import { puffsOf } from './puffs';

/** Of one picture, in letters: about as wide as the screen. */
const [COLUMNS, ROWS] = [44, 12];
/** Letters of each picture that may be strange. */
const SLIPS = 5;
/** The camera stands so far beside a place, in widths of the picture. */
const ASIDE = 0.55;
/** Hotter than this, a puff is fire. */
const HOT = 0.4;
/** Smoke never rolls twice the same way: it may be so many times as large, and so many metres count for nothing. */
const ROLLING = { factor: 2, least: 2 };

interface Reel {
  /** How far one sees, m. */
  reach?: number;
  /** What would only hide a thing or its outline in a close view. */
  without?: readonly Object3D[];
  /** How high over a place the camera stands, in widths of the picture. */
  above?: number;
}

/** How wide a ball all fire within so many metres of a place would fill, and all smoke, m. */
function airRound(scene: Object3D, place: Vector3, reach: number): [fire: number, smoke: number] {
  const squares: [number, number] = [0, 0];
  scene.traverseVisible((node) => {
    for (const { place: at, radius, opacity, heat } of puffsOf(node)) {
      if (at.distanceTo(place) < reach) squares[heat > HOT ? 0 : 1] += opacity * radius ** 2;
    }
  });
  return [Math.round(Math.sqrt(squares[0])), Math.round(Math.sqrt(squares[1]))];
}

/** Moments of the running game in any world, side by side, each taken as the frame is sent to the screen. */
export class SceneFilm {
  private readonly strip: string[] = Array(ROWS).fill('');
  private readonly air: string[] = [];

  constructor(
    private readonly at: { readonly game: FlatGame; readonly host: FakeHost },
    private readonly reel: Reel = {},
  ) {}

  /** What the player sees in the next frame; or, so many metres across, what there is at a place, seen from that side. */
  shoot(place?: Vector3, across = 0, from?: Vector3): this {
    const { game, host } = this.at;
    const { layers, stage, frame } = game;
    const { reach, without = [], above = 0.2 } = this.reel;
    const up = place && layers.spherical ? place.clone().normalize() : new Vector3(0, 1, 0);
    const way = from?.clone().sub(place!).projectOnPlane(up) ?? fromLevel(up, 1, 0, 0, new Vector3());
    const view = place && {
      position: way
        .setLength(ASIDE * across)
        .addScaledVector(up, above * across)
        .add(place),
      target: place.clone(),
    };
    const look = (camera: typeof view): void => {
      if (layers.current) layers.current.inspection = camera ?? null;
      else frame.cameraOverride = camera;
    };
    const hidden = without.filter(({ visible }) => place && visible);
    let picture = '';
    const render = vi.spyOn(stage.renderer, 'render').mockImplementation((scene, camera) => {
      for (const node of hidden) node.visible = false;
      const sight = { columns: COLUMNS, rows: ROWS, reach: reach ?? (place ? 3 * across : undefined) };
      picture = litView(scene, camera, { ...sight, exposure: 1, sky: 0.4 });
      for (const node of hidden) node.visible = true;
      if (place) this.air.push(airRound(scene, place, across / 2).join(' '));
    });
    // The player's own view goes on from where it was.
    const [eye, gaze] = [stage.camera.position.clone(), frame.cameraLookTarget.clone()];
    if (view) look(view);
    host.frame();
    if (view) {
      look(undefined);
      stage.camera.position.copy(eye);
      frame.cameraLookTarget.copy(gaze);
    }
    render.mockRestore();
    // What hardly stands out against the sky is left out.
    const outline = place ? picture.replace(/[+*x]/g, ' ') : picture;
    outline.split('\n').forEach((line, row) => {
      this.strip[row] += `${line.padEnd(COLUMNS)}|`;
    });
    return this;
  }

  async expect(name: string): Promise<void> {
    const air = this.air.map((sizes) => `fire and smoke, m: ${sizes}`.padEnd(COLUMNS)).join('|');
    const now = [...this.strip, air].join('\n');
    const slips = SLIPS * (this.strip[0]!.length / (COLUMNS + 1));
    await expectKnown(`films/${name}`, now, (known) => {
      const [before, after] = [known, now].map((film) => film.split('\n'));
      const [was, is] = [before!.pop()!, after!.pop()!].map((line) => line.match(/\d+/g)?.map(Number) ?? []);
      const isAlike = (size: number, index: number): boolean => {
        const [less, more] = [size, is![index] ?? Number.NaN].sort((a, b) => a - b);
        return more! <= ROLLING.factor * less! + ROLLING.least;
      };
      const [one, other] = [before!.join('\n'), after!.join('\n')];
      return was!.every(isAlike) && strangers(one, other) + strangers(other, one) <= slips;
    });
  }
}
