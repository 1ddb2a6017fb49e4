import { Vector3 } from 'three';
import type { TankPhysics } from '../../contracts/tank-physics';
import type { FlatGame } from '../start/flat-game';

const WINCH_REST = 6; // s
const forward = new Vector3();

/** The low gear and the winch, in whatever world the tank stands. */
export class GearControl {
  /** Seconds until the winch can pull again. */
  winchCooldown = 0;

  constructor(
    private readonly game: Pick<
      FlatGame,
      'crawl' | 'feed' | 'host' | 'layers' | 'physics' | 'player' | 'replays' | 'run'
    >,
  ) {}

  /** The physics of the world that the tank is in. */
  get physics(): TankPhysics {
    return this.game.layers.current?.physics ?? this.game.physics;
  }

  /** Asks for the low gear or lets go of it; returns what the gear made of it. */
  setCrawl(on: boolean): boolean {
    const { host, crawl, replays } = this.game;
    const { physics } = this;
    if (!replays.active) {
      crawl.into(physics).setCrawl(on);
      host.send('korvant:crawl');
    }
    return physics.crawlRequested;
  }

  winch(): boolean {
    const { player, run, feed, replays } = this.game;
    const { physics } = this;
    if (run.paused || !player.alive || this.winchCooldown > 0 || replays.active || !physics.tank) return false;
    forward.set(0, 0, 1).applyQuaternion(physics.tank.quaternion).setY(0).normalize();
    const pulls = physics.winch(forward);
    feed.message(pulls ? 'ЗЕМЛЯ, ОТПУСТИ!' : 'ЛЕБЁДКЕ НУЖНА ЗЕМЛЯ');
    if (pulls) this.winchCooldown = WINCH_REST;
    return pulls;
  }

  /** One step of play. */
  update(dt: number): void {
    this.winchCooldown = Math.max(0, this.winchCooldown - dt);
  }
}
