import type { ControlParts } from './control-parts';

const CAMERA_MODES = 3;

/** How the player looks at the game; during a replay none of it changes. */
export class ViewControl {
  constructor(private readonly parts: ControlParts) {}

  /** The next camera of whatever world and view is shown. */
  cycleCamera(): void {
    const { view, layers, shotOrbit, replaying } = this.parts;
    if (replaying()) return;
    const world = layers.current;
    if (world) world.cycleCamera();
    else if (view.following) shotOrbit.cycle();
    else view.cameraMode = (view.cameraMode + 1) % CAMERA_MODES;
  }

  toggleTrajectory(): void {
    const { view, replaying } = this.parts;
    if (replaying()) return;
    view.showArc = !view.showArc;
    view.aimDirty = true;
  }

  /** The precision view as the page's button asks for it. */
  zoom(on: boolean): void {
    const { host, input, view, replaying } = this.parts;
    if (replaying()) return;
    input.keys.ShiftLeft = on;
    view.optics = on;
    view.aimWindowEnd = host.now() + 2000;
  }

  /** Sends the camera after the player's rounds, or keeps it with the tank. */
  toggleFollow(): boolean {
    const { view, replaying } = this.parts;
    if (!replaying()) {
      this.setFollow(!view.followEnabled);
      this.parts.layers.spherical?.followChanged(view.followEnabled);
    }
    return view.followEnabled;
  }

  setFollow(on: boolean): void {
    const { host, view } = this.parts;
    view.followEnabled = on;
    host.page.attribute('follow-shell', 'aria-pressed', String(on));
  }
}
