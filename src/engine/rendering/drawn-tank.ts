import { type Body, Quaternion as BodyQuaternion } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import { ROOT_OFFSET } from '../combat/tank/tank-chassis';
import type { PlayerRecord } from '../contracts/player-record';

const turned = new BodyQuaternion();

/**
 * The player's tank as it stood a moment before its last step. Frames come between two steps, and on most displays
 * never at the same share of one: drawn at its last step's place, the tank would tremble before the smooth camera.
 */
export class DrawnTank {
  /** Of the chassis body. */
  readonly position = new Vector3();
  private readonly quaternion = new Quaternion();
  private readonly truePosition = new Vector3();
  private readonly trueQuaternion = new Quaternion();
  private wasVisible = true;

  constructor(
    private readonly player: Pick<PlayerRecord, 't' | 'pos'>,
    private readonly body: () => Body | undefined,
  ) {}

  /** Takes the model back by so many seconds; `release` puts it where the game has it. */
  pose(lag: number): void {
    const { g } = this.player.t;
    this.truePosition.copy(g.position);
    this.trueQuaternion.copy(g.quaternion);
    this.wasVisible = g.visible;
    const body = this.body();
    if (!body) {
      this.position.copy(this.player.pos);
      return;
    }
    const { position, quaternion, velocity, angularVelocity, angularFactor } = body;
    this.position.copy(position).addScaledVector(velocity, -lag);
    // cannon-es adds the turn to whatever the target holds.
    turned.copy(quaternion);
    quaternion.integrate(angularVelocity, -lag, angularFactor, turned);
    this.quaternion.copy(turned).normalize();
    g.quaternion.copy(this.quaternion);
    g.position.set(0, -ROOT_OFFSET, 0).applyQuaternion(this.quaternion).add(this.position);
  }

  release(): void {
    const { g } = this.player.t;
    g.position.copy(this.truePosition);
    g.quaternion.copy(this.trueQuaternion);
    // Hidden before its own gunsight it is still there for the shells of others.
    g.visible = this.wasVisible;
  }
}
