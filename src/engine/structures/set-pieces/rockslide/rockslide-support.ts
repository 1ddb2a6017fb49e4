import type { Body } from 'cannon-es';
import { Group, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import { addDetailBox, addDetailStrut, bakeDetails } from '../../../../models/details/detail-boxes';
import { DetailColours } from '../../../../models/details/detail-colours';
import type { GameEntity } from '../../../contracts/game-entity';
import type { SetPieceHost } from '../../../contracts/set-pieces';
import { scaledUp, toLocalPoint } from '../kit/places';
import { addPartMesh } from '../kit/set-piece-meshes';
import type { RockslideRig } from './rockslide-rig';

const TIMBER = 0x4f3a2b;

const local = new Vector3();

/** The orange beam at the gate. Without it the rocks come. */
export class RockslideSupport implements GameEntity {
  static readonly className = 'RockslideSupport';
  readonly kind = 'rockfall';
  readonly g = new Group();
  readonly pos = this.g.position;
  readonly body: Body;
  hp = 45;
  readonly radius = 5;
  readonly hitR = 4;
  alive = true;

  constructor(
    private readonly host: SetPieceHost,
    private readonly rig: RockslideRig,
  ) {
    const { ctx } = host;
    this.body = rig.gate;
    ctx.physics.sync(this.g, rig.gate);
    this.build();
    ctx.scene.add(this.g);
    ctx.register(this);
  }

  hitCheck(point: Vector3): boolean {
    const { x, y, z } = toLocalPoint(this.g, point, local);
    return Math.abs(x) < 4.2 && Math.abs(y) < 1.8 && Math.abs(z) < 0.65;
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (!this.alive) return;
    this.hp -= damage * Math.max(0, 1 - this.pos.distanceTo(centre) / radius);
    if (this.hp <= 0) this.destroy();
  }

  destroy(): boolean {
    if (!this.alive) return false;
    const { host, g, pos } = this;
    const { ctx } = host;
    this.alive = false;
    this.rig.release();
    for (const mesh of [...g.children]) ctx.detach(mesh, scaledUp(ctx, pos, 1.5), 2);
    g.removeFromParent();
    host.counters.rockfalls++;
    host.reward('ГОРА ПОЕХАЛА', 350);
    ctx.ring(pos, 18, 0.8, 0xffbc65);
    return true;
  }

  /** The beam bears a warning; each post leans on a brace that stands in the hill. */
  private build(): void {
    // A little before the posts: their faces would lie in one plane with its own.
    const beam = addPartMesh(this.g, 0xf3a54e, [8, 1.1, 0.9], [0, 0, -0.12]);
    for (let stripe = 0; stripe < 6; stripe++) {
      addDetailBox(beam, TIMBER, [0.42, 1.3, 0.05], [(stripe - 2.5) * 1.3, 0, -0.46], [0, 0, 0.55]);
    }
    bakeDetails(beam);
    for (const x of [-3.4, 0, 3.4]) {
      const post = addPartMesh(this.g, 0x70513b, [0.65, 3.6, 0.9], [x, 0, 0]);
      addDetailStrut(post, TIMBER, [0, 1.1, -0.4], [0, -1.9, -2.1], 0.3);
      addDetailBox(post, DetailColours.steel, [0.75, 0.16, 1], [0, 1.5, 0]);
      bakeDetails(post);
    }
  }
}
