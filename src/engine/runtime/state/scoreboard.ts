import type { RunScore } from '../../contracts/run-state';

/** Score and statistics of the run, whatever world the player is in. */
export class Scoreboard implements RunScore {
  score = 0;
  readonly stats = { shots: 0, hits: 0, kills: 0, started: 0 };
  damageFlash = 0;

  /** One step of play: the red flash fades. */
  update(dt: number): void {
    this.damageFlash = Math.max(0, this.damageFlash - 1.55 * dt);
  }
}
