import { Color, type Scene } from 'three';
import { type Haze, type MatteLight, setMatteLight } from '../../../engine/library';

/** What the camera is in. */
export type Medium = 'air' | 'water' | 'space';

/** There is no fog: one that came and went would have every shader compiled twice. */
const MEDIA: Record<Medium, { background: number; haze?: Haze }> = {
  // Nearer than on the flat map: the planet's edge is only a few hundred metres off.
  air: { background: 0xb6d0d8, haze: { colour: [0.42, 0.58, 0.72], strength: 0.3, start: 35, depth: 260 } },
  // The sea is not drawn from below. Once tone-mapped, the murk has the background's colour.
  water: { background: 0x2f6b78, haze: { colour: [0.0645, 0.179, 0.218], strength: 1, start: -10, depth: 20 } },
  space: { background: 0x07131e },
};

/** The haze lies low: from above this height the land right below is clear, m. */
const HAZE_TOP = 30;

/** A scene's background and haze. */
export class Air {
  private readonly background = new Color();
  private readonly light: MatteLight = {};
  private readonly haze: Haze = { colour: [0, 0, 0], strength: 0, start: 0, depth: 1 };

  constructor(scene: Scene) {
    scene.background = this.background;
    setMatteLight(scene, this.light);
    this.become('air');
  }

  /** `height` is the eye's over the sea, m. */
  become(medium: Medium, height = 0): void {
    const { background, haze } = MEDIA[medium];
    this.background.set(background);
    this.light.haze = haze && Object.assign(this.haze, haze);
    if (haze) this.haze.start += Math.max(0, height - HAZE_TOP);
  }
}
