import type { Object3D } from 'three';
import { Vector3 } from 'three';
import { vi } from 'vitest';
import type { FlatGame } from '../../src/engine/runtime/start/flat-game';
import { fromLevel } from '../../src/math/attitude';
import type { FakeHost } from './fake-host';
import { litView } from './lit-view';
import { expectPicture } from './picture';

/** Of one picture, in letters: about as wide as the screen. */
const [COLUMNS, ROWS] = [44, 12];
/** Letters of a whole film that may be strange: smoke never rolls twice the same way. */
const CHANCE = 25;
/** The camera stands so far beside a place, in widths of the picture. */
const ASIDE = 0.55;

interface Reel {
  /** How far one sees, m. */
  reach?: number;
  /** What would only hide a thing or its outline in a close view. */
  without?: readonly Object3D[];
  /** How high over a place the camera stands, in widths of the picture. */
  above?: number;
}

/** Moments of the running game in any world, side by side, each taken as the frame is sent to the screen. */
export class SceneFilm {
  private readonly strip: string[] = [];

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
      picture = litView(scene, camera, {
        columns: COLUMNS,
        rows: ROWS,
        reach: reach ?? (place ? 3 * across : undefined),
        exposure: 1,
        sky: 0.4,
        hasSmoke: true,
      });
      for (const node of hidden) node.visible = true;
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
    // What hardly stands out against the sky is air: thin haze never drifts twice the same way.
    const outline = place ? picture.replace(/[+*x]/g, ' ') : picture;
    outline.split('\n').forEach((line, row) => {
      this.strip[row] = `${this.strip[row] ?? ''}${line.padEnd(COLUMNS)}|`;
    });
    return this;
  }

  async expect(name: string): Promise<void> {
    await expectPicture(`films/${name}`, this.strip.join('\n'), CHANCE);
  }
}
