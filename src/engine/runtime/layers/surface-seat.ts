import type { Body } from 'cannon-es';
import { Quaternion, type Scene, Vector3 } from 'three';
import type { AimMarks } from '../../combat/gun/aim-marks';
import { ROOT_OFFSET } from '../../combat/tank/tank-chassis';
import type { PlayerRecord } from '../../contracts/player-record';

/** Where the tank stood before it left. */
export interface EntryPose<Source> {
  readonly position: Vector3;
  readonly yaw: number;
  readonly source: Source;
}

const attitude = new Quaternion();
const forward = new Vector3();

/** The player's place on the flat map: other worlds borrow his tank, and it comes back here. */
export class SurfaceSeat {
  constructor(
    private readonly scene: Scene,
    private readonly player: PlayerRecord,
    private readonly marks: Pick<AimMarks, 'aimArc' | 'aimRing'>,
    private readonly body: () => Body,
  ) {}

  pose<Source>(source: Source): EntryPose<Source> {
    const { pos, yaw } = this.player;
    return { position: pos.clone(), yaw, source };
  }

  /** Model and aim are drawn on the flat map again. */
  takeBack(): void {
    this.scene.add(this.player.t.g, this.marks.aimArc, this.marks.aimRing);
  }

  /** As if the tank had never left. */
  restore({ position, yaw }: EntryPose<unknown>): void {
    const { player } = this;
    this.takeBack();
    player.pos.copy(position);
    player.yaw = yaw;
    player.t.g.position.copy(position);
    player.t.g.quaternion.copy(this.body().quaternion);
  }

  /** Onto the chassis body that has waited on the flat map. */
  sitDown(): void {
    const { player } = this;
    const { position, quaternion } = this.body();
    this.takeBack();
    attitude.copy(quaternion);
    player.pos.set(0, -ROOT_OFFSET, 0).applyQuaternion(attitude).add(position);
    player.t.g.position.copy(player.pos);
    player.t.g.quaternion.copy(attitude);
    player.sp = 0;
  }

  /** Hull and gun point where the chassis looks. */
  lookAhead(): void {
    forward.set(0, 0, 1).applyQuaternion(attitude.copy(this.body().quaternion));
    this.player.yaw = Math.atan2(forward.x, forward.z);
    this.player.ty = 0;
  }

  /** Under a helicopter, which will take the body along. */
  hang(heading: number): void {
    const { player } = this;
    this.takeBack();
    player.pos.copy(this.body().position).y -= ROOT_OFFSET;
    player.yaw = heading;
  }
}
