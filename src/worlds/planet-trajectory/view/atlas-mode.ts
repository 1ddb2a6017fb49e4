import type { SphericalWorldContext } from '../../../engine/contracts/world-context';
import type { PlanetAtlasCamera } from '../cameras/planet-atlas-camera';
import type { CameraDirector } from './camera-director';
import type { ChaseCamera } from './chase-camera';

export interface AtlasModeParts {
  ctx: Pick<SphericalWorldContext, 'player' | 'paused' | 'setFollowEnabled' | 'resetControls' | 'atlasControl'>;
  atlas: PlanetAtlasCamera;
  director: Pick<CameraDirector, 'stopFollowing' | 'followChanged'>;
  chase: Pick<ChaseCamera, 'ready'>;
  /** The world is played now, and nothing of its own has the screen. */
  available(): boolean;
  /** The world's own share of opening and closing: panels, body class, camera mode. */
  shown(open: boolean): void;
  /** Brings the panel in line with the atlas. */
  refresh(): void;
}

/** The way into the atlas and out of it, for keys, buttons and inspection alike. */
export class AtlasMode {
  constructor(private readonly parts: AtlasModeParts) {}

  /** "exit" always works. Every other action opens the atlas first: "enter", "preset", "focus", "zoom", "auto". */
  action(action: string, value?: unknown): boolean {
    const { ctx, atlas, available, refresh } = this.parts;
    if (action === 'exit') return this.close();
    if (!available() || !ctx.player.alive || ctx.paused()) return false;
    if (!atlas.active) this.open();
    const done = this.steer(action, value);
    refresh();
    return done;
  }

  toggle(): boolean {
    return this.action(this.parts.atlas.active ? 'exit' : 'enter');
  }

  /** Following a shell ends the atlas. */
  followChanged(on: boolean): void {
    if (on && this.parts.atlas.active) this.close();
    this.parts.director.followChanged(on);
  }

  private open(): void {
    const { ctx, atlas, director, shown } = this.parts;
    director.stopFollowing('atlas');
    ctx.setFollowEnabled(false);
    ctx.resetControls();
    atlas.enter();
    shown(true);
    ctx.atlasControl(true);
  }

  private close(): boolean {
    const { ctx, atlas, chase, shown } = this.parts;
    atlas.leave();
    chase.ready = false;
    shown(false);
    ctx.atlasControl(false);
    return true;
  }

  private steer(action: string, value: unknown): boolean {
    const { atlas } = this.parts;
    switch (action) {
      case 'preset':
        return atlas.setPreset(value);
      case 'focus':
        return atlas.focus(value);
      case 'zoom':
        return atlas.zoom(Number(value));
      case 'auto':
        return atlas.setAuto(Boolean(value ?? !atlas.auto));
      default:
        return true;
    }
  }
}
