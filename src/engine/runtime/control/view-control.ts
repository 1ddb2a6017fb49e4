import type { FlatGame } from '../start/flat-game';

const CAMERA_MODES = 3;

/** How the player looks at the game; during a replay none of it changes. */
export class ViewControl {
  constructor(private readonly game: Pick<FlatGame, 'host' | 'input' | 'layers' | 'replays' | 'shotOrbit' | 'view'>) {}

  /** The next camera of whatever world and view is shown. */
  cycleCamera(): void {
    const { view, layers, shotOrbit, replays } = this.game;
    if (replays.active) return;
    const world = layers.current;
    if (world) world.cycleCamera();
    else if (view.following) shotOrbit.cycle();
    else view.cameraMode = (view.cameraMode + 1) % CAMERA_MODES;
  }

  toggleTrajectory(): void {
    const { view, replays } = this.game;
    if (replays.active) return;
    view.showArc = !view.showArc;
    view.aimDirty = true;
  }

  /** The precision view as the page's button asks for it. */
  zoom(on: boolean): void {
    const { host, input, view, replays } = this.game;
    if (replays.active) return;
    input.keys.ShiftLeft = on;
    view.aimWindowEnd = host.now() + 2000;
  }

  /** Sends the camera after the player's rounds, or keeps it with the tank. */
  toggleFollow(): boolean {
    const { view, replays } = this.game;
    if (!replays.active) {
      this.setFollow(!view.followEnabled);
      this.game.layers.spherical?.followChanged(view.followEnabled);
    }
    return view.followEnabled;
  }

  setFollow(on: boolean): void {
    const { host, view } = this.game;
    view.followEnabled = on;
    host.page.attribute('follow-shell', 'aria-pressed', String(on));
  }
}
