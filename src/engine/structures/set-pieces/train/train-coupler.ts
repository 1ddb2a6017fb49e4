import { Group, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { GameEntity } from '../../../contracts/game-entity';
import type { SetPieceHost } from '../../../contracts/set-pieces';
import { scaledUp } from '../kit/places';
import { addPartMesh } from '../kit/set-piece-meshes';
import type { Train } from './train';
import type { TrainRig } from './train-rig';

const REACH = 0.85; // m
/** Below the middle of the cars, m. */
const DROP = 0.55;

const shift = new Vector3();

/** The weak spot between two cars: without it everything behind leaves the rails. */
export class TrainCoupler implements GameEntity {
  static readonly className = 'TrainCoupler';

  readonly kind = 'coupler';
  readonly g = new Group();
  readonly pos = this.g.position;
  hp = 28;
  readonly radius = 1.5;
  readonly hitR = 0.9;
  alive = true;
  private readonly rig: TrainRig;
  private readonly bar = addPartMesh(this.g, 0xffbb4c, [1.15, 0.6, 1.2], [0, 0, 0]);

  constructor(
    private readonly host: SetPieceHost,
    readonly train: Train,
    readonly index: number,
  ) {
    this.rig = train.rig;
    host.ctx.scene.add(this.g);
    host.ctx.register(this);
    this.update();
  }

  update(): true {
    const { g, pos, rig, index } = this;
    const { body: front } = rig.cars[index]!;
    const { body: back } = rig.cars[index + 1]!;
    pos.set(
      (front.position.x + back.position.x) / 2,
      (front.position.y + back.position.y) / 2,
      (front.position.z + back.position.z) / 2,
    );
    pos.sub(scaledUp(this.host.ctx, pos, DROP, shift));
    const { x, y, z, w } = front.quaternion;
    g.quaternion.set(x, y, z, w);
    return true;
  }

  hitCheck(point: Vector3): boolean {
    return this.pos.distanceTo(point) < REACH;
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (!this.alive) return;
    this.hp -= damage * Math.max(0, 1 - this.pos.distanceTo(centre) / radius);
    if (this.hp <= 0) this.destroy();
  }

  destroy(): boolean {
    if (!this.alive) return false;
    const { host, rig, index, bar, pos } = this;
    this.alive = false;
    if (rig.breakJoint(index)) host.reward('СЦЕПКА — ВСЁ', 120);
    host.ctx.detach(bar, scaledUp(host.ctx, pos, 3), 4);
    this.dispose();
    return true;
  }

  /** Out of the scene, without a reward. */
  dispose(): void {
    this.alive = false;
    this.g.removeFromParent();
  }
}
