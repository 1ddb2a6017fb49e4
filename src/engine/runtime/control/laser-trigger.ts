import { transferLaserState } from '../../combat/laser/world-laser';
import type { LaserControl } from '../../contracts/sub-world';
import type { FlatGame } from '../start/flat-game';

/** The laser's trigger: one cooldown follows the player through every world. */
export class LaserTrigger {
  private holder?: LaserControl;

  constructor(
    private readonly game: Pick<FlatGame, 'input' | 'layers' | 'player' | 'replays' | 'run' | 'surfaceLaser' | 'view'>,
  ) {}

  /** The button or the key is held. */
  get held(): boolean {
    const { input, replays } = this.game;
    return !replays.active && (input.laserButtonHeld || input.keys.KeyL === true);
  }

  /** The laser of the world that the player is in. */
  get current(): LaserControl {
    const { layers, surfaceLaser } = this.game;
    return this.carryInto(layers.current?.laser ?? surfaceLaser);
  }

  carryInto(laser: LaserControl): LaserControl {
    this.holder = transferLaserState(this.holder, laser);
    return laser;
  }

  /** The page's laser button; returns whether it counts as held. */
  hold(held: boolean): boolean {
    const { input, view, player, run, layers, replays } = this.game;
    if (run.paused || !run.started || !player.alive || replays.active) return false;
    input.laserButtonHeld = held;
    if (layers.spherical) layers.spherical.holdLaser(this.held);
    else this.current.setHeld(this.held);
    view.aimDirty = true;
    return held;
  }

  cancel(reason = 'input-cancelled'): true {
    const { input, view, layers, surfaceLaser } = this.game;
    input.laserButtonHeld = false;
    input.keys.KeyL = false;
    surfaceLaser.cancel(reason);
    for (const world of layers.loadedWorlds) world.laser.cancel(reason);
    view.aimDirty = true;
    return true;
  }

  /** One step of the flat map. */
  update(dt: number): void {
    const laser = this.current;
    laser.setHeld(this.held);
    laser.update(dt);
  }
}
