import { Quaternion, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import { angleDifference, clamp } from '../../../math/scalars';
import type { FlatPose, FrontierContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import { STRUCTURE_GEOMETRIES } from '../model/structure-geometry';
import type { PoweredStructure } from './staged-rocket';

/** A part that turns with the turret, and where it was built. */
interface AimPart {
  id: number;
  offset: Vector3;
}

const REACH = 270; // m
const TURN_RATE = 1.4; // rad/s
const RELOAD = 2.8; // s
const DAMAGE = 18;
/** Above the gun's origin, m. */
const MUZZLE_HEIGHT = 6.4;
const SIGHT_HEIGHT = 7;
const TARGET_HEIGHT = 2;

const { cylinder } = STRUCTURE_GEOMETRIES;

const aim = new Vector3();
const bearing = new Vector3();
const raised = new Vector3();
const inverse = new Quaternion();
const turn = new Quaternion();
const place = new Vector3();

/** Fires at the tank while the generator runs. */
export class AirDefenseGun extends DestructibleStructure {
  static override readonly className = 'AirDefenseGun';
  declare readonly ctx: FrontierContext;

  generator: PoweredStructure;
  /** Seconds until the next shot. */
  cool = 2;
  turret: number;
  barrels: number[];
  aimParts: AimPart[];
  /** Heading of the turret in the gun's own frame, rad. */
  yaw = 0;
  powered = true;

  constructor(ctx: FrontierContext, { x, y, z, yaw }: FlatPose, generator: PoweredStructure) {
    super(ctx, { x, y, z, yaw, kind: 'airdefense', name: 'ПВО ЗАМОЛЧАЛА', reward: 280 });
    this.generator = generator;
    const foundation = this.part(0x626f5c, [7, 0.5, 7], [0, 0.25, 0], { tag: 'foundation', hp: 120 });
    const mount = this.part(0x768267, [3, 2, 3], [0, 1.4, 0], {
      geometry: cylinder,
      tag: 'mount',
      hp: 100,
      supports: [foundation],
    });
    this.turret = this.part(0x697d63, [3.3, 1.6, 3.5], [0, 2.7, 0], { tag: 'turret', hp: 95, supports: [mount] });
    const supports = [this.turret];
    this.barrels = [-0.8, 0.8].map((at) =>
      this.part(0x3d5050, [0.25, 0.25, 5.8], [at, 3.2, 3.7], { tag: 'barrel', hp: 30, supports }),
    );
    const sensor = this.part(0xb5b69a, [1.2, 0.4, 1.2], [0, 3.6, -0.4], { tag: 'sensor', hp: 25, supports });
    this.aimParts = [this.turret, ...this.barrels, sensor].map((id) => ({
      id,
      offset: this.parts.get(id)?.m.position.clone() ?? new Vector3(),
    }));
    this.batch();
  }

  override update(dt: number): boolean {
    if (!this.alive) return false;
    const { ctx, generator } = this;
    this.powered = generator.parts.has(generator.core);
    if (!this.powered || !this.parts.has(this.turret)) return true;
    const player = ctx.player();
    aim.copy(player).addScaledVector(this.worldUp(player, raised), TARGET_HEIGHT);
    if (aim.distanceTo(this.pos) > REACH) return true;
    this.turnTowards(aim, dt);
    this.cool -= dt;
    if (this.cool <= 0 && ctx.hostile()) this.fireAt(aim);
    return true;
  }

  override snapshot() {
    return { ...super.snapshot(), yaw: this.yaw, powered: this.powered };
  }

  private turnTowards(target: Vector3, dt: number): void {
    bearing.copy(target).sub(this.g.position).applyQuaternion(inverse.copy(this.g.quaternion).invert());
    const rest = angleDifference(Math.atan2(bearing.x, bearing.z), this.yaw);
    if (Math.abs(rest) < 1e-5) return;
    this.yaw += clamp(rest, -TURN_RATE * dt, TURN_RATE * dt);
    turn.setFromAxisAngle(UP, this.yaw);
    for (const { id, offset } of this.aimParts) this.movePart(id, place.copy(offset).applyQuaternion(turn), turn);
  }

  private fireAt(target: Vector3): void {
    const self = this.ctx.surface && this;
    if (!this.ctx.sight(this.above(SIGHT_HEIGHT), target, self)) return;
    this.cool = RELOAD;
    this.ctx.shoot(this.above(MUZZLE_HEIGHT), target, DAMAGE, self);
  }
}
