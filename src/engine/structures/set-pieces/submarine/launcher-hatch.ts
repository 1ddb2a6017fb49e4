import type { Shape } from 'cannon-es';
import { Group, type Mesh, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import { addDetailBox, addDetailStrut, bakeDetails, disposeDetails } from '../../../../models/details/detail-boxes';
import { segmentHitFleetMesh } from '../../../../models/fleet/fleet-hits';
import type { EntityContact, GameEntity } from '../../../contracts/game-entity';
import { scaledUp } from '../kit/places';
import { addPartMesh } from '../kit/set-piece-meshes';
import type { Submarine } from './submarine';

/** Behind the lid, on the deck, in the hull's frame; and the middle of the hatch, m. */
const HINGE = { x: 0, y: 1.88, z: 0.4 } as const;
const MIDDLE = { x: 0, y: 1.7, z: 2 } as const;
const LID = { x: 2.4, y: 0.45, z: 3.2 } as const;
/** The lid's middle from its hinge, m. */
const REACH = { x: 0, y: LID.y / 2, z: LID.z / 2 } as const;
const OPEN = -0.65; // rad
const OPENING = 3; // s

const offset = new Vector3();

/** The red lid over the launcher: without it no torpedo leaves the boat. */
export class LauncherHatch implements GameEntity {
  static readonly className = 'LauncherHatch';

  readonly kind = 'launcher';
  /** In the hull's own frame, so nobody may take it for the entity's place. */
  readonly lidGroup = new Group();
  readonly pos = new Vector3();
  readonly body: Submarine['body'];
  hp = 62;
  readonly radius = 2;
  readonly hitR = 1.6;
  alive = true;
  private readonly lid: Mesh;
  /** Its collision box on the hull, until it goes. */
  private shape?: Shape;
  private open = 0;

  constructor(readonly sub: Submarine) {
    const { forms } = sub.host.ctx;
    this.body = sub.body;
    this.lid = addPartMesh(
      this.lidGroup,
      0xff7657,
      [LID.x, LID.y, LID.z],
      [REACH.x, REACH.y, REACH.z],
      undefined,
      forms,
    );
    addPartMesh(this.lidGroup, 0xffd17b, [2.45, 0.1, 0.4], [0, REACH.y + 0.25, REACH.z], undefined, forms);
    for (const side of [-0.8, 0.8]) {
      addDetailStrut(this.lid, 0xe4d9b0, [side, 0.28, -1], [side, 0.28, 1], 0.075);
      addDetailBox(this.lid, 0x34565b, [0.4, 0.13, 0.16], [side, 0.29, 0]);
    }
    bakeDetails(this.lid);
    this.lidGroup.position.copy(HINGE);
    sub.g.add(this.lidGroup);
    this.shape = sub.ctx.physics.block(sub.body, LID, offset.copy(HINGE).add(REACH));
    this.update();
    sub.host.ctx.register(this);
  }

  update(): true {
    this.pos.copy(MIDDLE).applyQuaternion(this.sub.g.quaternion).add(this.sub.g.position);
    return true;
  }

  /** One step further up. */
  raise(dt: number): void {
    if (this.open >= 1) return;
    this.open = Math.min(1, this.open + dt / OPENING);
    this.lidGroup.rotation.x = OPEN * this.open;
    const index = this.shape ? this.body.shapes.indexOf(this.shape) : -1;
    if (index < 0) return;
    offset.copy(REACH).applyQuaternion(this.lidGroup.quaternion).add(HINGE);
    this.body.shapeOffsets[index]?.set(offset.x, offset.y, offset.z);
    const { x, y, z, w } = this.lidGroup.quaternion;
    this.body.shapeOrientations[index]?.set(x, y, z, w);
    this.body.aabbNeedsUpdate = true;
  }

  segmentContact(a: Vector3, b: Vector3): EntityContact | undefined {
    if (!this.alive) return undefined;
    let first: EntityContact | undefined;
    for (const mesh of this.lidGroup.children) {
      const hit = segmentHitFleetMesh(a, b, mesh as Mesh);
      if (hit && (!first || hit.fraction < first.fraction)) first = hit;
    }
    return first;
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (!this.alive) return;
    this.hp -= damage * Math.max(0, 1 - this.pos.distanceTo(centre) / radius);
    if (this.hp <= 0) this.destroy();
  }

  destroy(): boolean {
    if (!this.alive) return false;
    const { sub, lidGroup, pos } = this;
    const { ctx } = sub.host;
    this.close();
    for (const mesh of [...lidGroup.children]) ctx.detach(mesh, scaledUp(ctx, pos, 5), 4);
    sub.disarm();
    return true;
  }

  /** It can't be hit any more and nothing bumps into it. */
  close(): void {
    this.alive = false;
    if (this.shape) this.sub.ctx.physics.removeBlock(this.body, this.shape);
    this.shape = undefined;
  }

  dispose(): void {
    this.close();
    disposeDetails(this.lidGroup);
  }
}
