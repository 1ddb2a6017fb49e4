import { Vec3 } from 'cannon-es';
import { type BufferGeometry, Group, type Mesh, Vector3 } from 'three';
import type { Point3, Triple } from '../../../../math/vectors';
import { addDetailBox, bakeDetails, disposeDetails } from '../../../../models/detail-boxes';
import { decorateRailCar } from '../../../../models/vehicle-details';
import type { SetPieceHost, TrainCarPiece } from '../../../contracts/set-pieces';
import { scaledUp, toLocalPoint } from '../kit/flat-or-sphere';
import { addPartMesh, SET_PIECE_GEOMETRIES, setPieceMaterial } from '../kit/set-piece-meshes';
import type { RigCar, TrainRig } from './train-rig';

const LOCOMOTIVE = 0x35444c;
const WAGONS = [0xd4854c, 0x62928e, 0xb75e47];
const IRON = 0x263138;
const WHEEL_RADIUS = 0.72; // m
/** How high a shot may pass over the middle of a car and still hit it, m. */
const CABIN_TOP = 3.2;
const ROOF_TOP = 1.55;
/** N s per point of damage: how hard an explosion pushes a car. */
const PUSH = 1350;

const local = new Vector3();
const velocity = new Vector3();
const forward = new Vec3();

/** The locomotive or one of its wagons. */
export class TrainCar implements TrainCarPiece {
  static readonly className = 'TrainCar';

  readonly kind = 'train';
  readonly loco: boolean;
  readonly body: RigCar['body'];
  readonly g = new Group();
  readonly pos = this.g.position;
  readonly hull: Mesh;
  readonly cabin?: Mesh;
  readonly roof?: Mesh;
  readonly wheels: Mesh[];
  hp: number;
  readonly radius = 8;
  readonly hitR = 6;
  alive = true;
  /** Destroyed, or driven off the map for good. A whole train that leaves comes back, so its cars are not gone. */
  isGone = false;
  /** Boxes on top that fly off when the car goes up. */
  private readonly top: Mesh[] = [];

  constructor(
    private readonly host: SetPieceHost,
    private readonly rig: TrainRig,
    readonly index: number,
    readonly physical: RigCar,
  ) {
    this.loco = index === 0;
    this.hp = this.loco ? 180 : 110;
    this.body = physical.body;
    const { ctx } = host;

    this.hull = this.add(this.loco ? LOCOMOTIVE : (WAGONS[index - 1] as number), [4.7, 2.5, 11.4], [0, 0, 0]);
    this.add(0x2c383d, [5, 0.4, 12], [0, -1.2, 0]);
    if (this.loco) this.cabin = this.buildEngine();
    else this.roof = this.buildWagon();
    this.wheels = [-4, 4].flatMap((z) =>
      [-2.2, 2.2].map((x) => {
        const wheel = this.add(IRON, [1.44, 0.48, 1.44], [x, -1.2, z], SET_PIECE_GEOMETRIES.cylinder);
        wheel.rotation.z = Math.PI / 2;
        return wheel;
      }),
    );
    decorateRailCar(this.hull, this.cabin, this.loco);
    for (const mesh of [this.hull, this.cabin, this.roof]) if (mesh) bakeDetails(mesh);

    ctx.scene.add(this.g);
    ctx.physics.sync(this.g, this.body);
    ctx.register(this);
    host.trackImpact(this.body, 'ПОЕЗД');
  }

  hitCheck(point: Vector3): boolean {
    const { x, y, z } = toLocalPoint(this.g, point, local);
    return Math.abs(x) < 2.45 && Math.abs(z) < 5.9 && y > -1.5 && y < (this.loco ? CABIN_TOP : ROOF_TOP);
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (!this.alive) return;
    this.host.ctx.physics.blast(this.body, centre, radius, damage * PUSH);
    this.hp -= damage * Math.max(0, 1 - this.pos.distanceTo(centre) / radius);
    if (this.hp <= 0) this.destroy();
  }

  destroy(): boolean {
    if (!this.alive) return false;
    const { host, body, g, pos } = this;
    const { ctx } = host;
    this.alive = false;
    this.isGone = true;
    this.rig.destroy(this.index);
    host.counters.trains++;
    // Nobody hides or shows what is no longer a target.
    g.visible = true;
    this.hull.material = setPieceMaterial(IRON);
    for (const mesh of this.top) ctx.detach(mesh, scaledUp(ctx, pos, 4, velocity).add(body.velocity), 3);
    ctx.explode(pos, 15, 28, 0.7);
    if (this.loco) host.reward('ЛОКОМОТИВУ ВЫХОДНОЙ', 500);
    else host.reward('ВАГОН В РАСХОД', 180);
    return true;
  }

  update(dt: number): true {
    const { body, g, wheels } = this;
    this.host.ctx.physics.sync(g, body);
    forward.set(0, 0, 1);
    body.quaternion.vmult(forward, forward);
    const turn = (body.velocity.dot(forward) * dt) / WHEEL_RADIUS;
    for (const wheel of wheels) wheel.rotateY(-turn);
    return true;
  }

  /** Out of the scene, without a reward. */
  dispose(): void {
    this.alive = false;
    this.g.removeFromParent();
    disposeDetails(this.g);
  }

  private add(
    colour: number,
    size: Triple,
    position: Triple,
    geometry: BufferGeometry = SET_PIECE_GEOMETRIES.box,
  ): Mesh {
    return addPartMesh(this.g, colour, size, position, geometry, this.host.ctx.forms);
  }

  private buildEngine(): Mesh {
    const cabin = this.add(0x243039, [4.2, 2.5, 3.5], [0, 1.9, -3.3]);
    const window = this.add(0x89c9cf, [3.7, 0.8, 0.08], [0, 2.15, -1.5]);
    this.add(0x273238, [1.1, 1.6, 1.1], [0, 2.05, 3.5], SET_PIECE_GEOMETRIES.cylinder);
    this.add(0xffc45b, [4.75, 0.28, 0.1], [0, 0.8, 5.75]);
    for (const x of [-1.6, 1.6]) this.add(0xffdf91, [0.6, 0.6, 0.15], [x, -0.3, 5.78]);
    this.top.push(cabin, window);
    return cabin;
  }

  private buildWagon(): Mesh {
    const roof = this.add(0x435354, [4.9, 0.28, 11.6], [0, 1.4, 0]);
    for (let rib = 0; rib < 7; rib++) addDetailBox(roof, 0x63756e, [4.7, 0.06, 0.06], [0, 0.17, (rib - 3) * 1.5]);
    for (const x of [-2.38, 2.38]) for (const z of [-3.8, 0, 3.8]) this.add(0xefe3ba, [0.05, 2.3, 0.12], [x, 0, z]);
    this.top.push(roof);
    return roof;
  }
}
