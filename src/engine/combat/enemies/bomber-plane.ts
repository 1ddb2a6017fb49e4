import { type Group, type Mesh, Vector3 } from 'three';
import { type Triple, toTriple } from '../../../math/vectors';
import { disposeDetails } from '../../../models/details/detail-boxes';
import { buildBomberModel } from '../../../models/fleet/bomber-model';
import type { FleetForms } from '../../../models/fleet/fleet-forms';
import { pointInFleetMesh, segmentHitFleetMesh } from '../../../models/fleet/fleet-hits';
import type { DrawingKit } from '../../../models/kit/mesh-kit';
import type { EntityContact, GameEntity } from '../../contracts/game-entity';

/** Where it starts and how it flies: m and m/s. The clearance is over the ground of the next three seconds. */
export const BOMBER_FLIGHT = { start: 340, lowest: 48, clearance: 32, climb: 24, sink: 12 } as const;
/** The gap is between two bombs of a stick, s. */
export const BOMB = { damage: 110, radius: 27, gap: 0.32 } as const;
export const BOMBER_WARNING = 'САМОЛЁТ: ПРЯМОЕ ПОПАДАНИЕ ИЛИ ФУГАС ВБЛИЗИ';

const PROPELLER = 40; // rad/s
const REWARD = 320;

const place = new Vector3();

/** A bomber as the guns on the ground see it. How it flies and falls is up to the world that it raids. */
export abstract class BomberPlane implements GameEntity {
  readonly kind = 'bomber';
  readonly air = true;
  readonly radius = 12;
  readonly hitR = 10;
  readonly g: Group;
  readonly hitMeshes: readonly Mesh[];
  private readonly engines: readonly Mesh[];
  readonly pos = new Vector3();
  /** Unit vector, level. */
  readonly dir = new Vector3();
  /** m/s */
  speed = 47;
  bombs = 0;
  bombsDropped = 0;
  /** Seconds to the next bomb. */
  drop = 0;
  hp = 52;
  alive = true;
  /** Shot down, on its way to the ground. */
  dead = false;
  rewarded = false;
  crashed = false;

  constructor(kit: DrawingKit, forms: FleetForms) {
    const { g, parts, engines } = buildBomberModel(kit, forms);
    this.g = g;
    this.hitMeshes = parts;
    this.engines = engines;
  }

  hitCheck(point: Vector3): boolean {
    if (!this.alive || this.dead || point.distanceTo(this.pos) > this.radius + 2) return false;
    this.g.updateWorldMatrix(true, true);
    return this.hitMeshes.some((mesh) => pointInFleetMesh(mesh.geometry, mesh.worldToLocal(place.copy(point))));
  }

  segmentContact(a: Vector3, b: Vector3): EntityContact | undefined {
    if (!this.alive || this.dead) return undefined;
    let nearest: EntityContact | undefined;
    for (const mesh of this.hitMeshes) {
      const hit = segmentHitFleetMesh(a, b, mesh);
      if (hit && hit.fraction < (nearest?.fraction ?? Number.POSITIVE_INFINITY)) nearest = hit;
    }
    return nearest;
  }

  /** Returns the hit points taken. */
  hitDamage(amount: number): number {
    if (!this.alive || this.dead || !Number.isFinite(amount) || amount <= 0) return 0;
    const before = this.hp;
    this.hp = Math.max(0, before - amount);
    if (this.hp === 0) {
      this.dead = this.rewarded = true;
      this.bombs = 0;
      this.shootDown(REWARD, 'САМОЛЁТ СБИТ');
    }
    return before - this.hp;
  }

  blast(centre: Vector3, radius: number, damage: number): void {
    const away = this.pos.distanceTo(centre);
    if (Number.isFinite(radius) && radius > 0 && away <= radius) this.hitDamage(damage * (1 - away / radius));
  }

  snapshot() {
    const { speed, hp, alive, dead, bombs, bombsDropped, rewarded, crashed } = this;
    const position: Triple = toTriple(this.pos);
    const direction: Triple = toTriple(this.dir);
    return { position, direction, speed, hp, alive, dead, bombs, bombsDropped, rewarded, crashed };
  }

  /** Called once: it starts to fall, and the player is paid. */
  protected abstract shootDown(points: number, text: string): void;

  protected turnPropellers(dt: number): void {
    for (const engine of this.engines) engine.rotateY(PROPELLER * dt);
  }

  /** With the player so far away and so far below, in m, and that gravity in m/s². */
  protected isOverTarget(away: number, height: number, gravity: number): boolean {
    const fallTime = Math.sqrt((2 * Math.max(4, height)) / gravity);
    return away > 10 && away < this.speed * fallTime + 16;
  }

  protected leave(): void {
    this.alive = false;
    this.g.removeFromParent();
    disposeDetails(this.g);
  }
}

/** A dark cylinder along its own y. */
export function buildBombModel({ flatMesh, geometryKit }: DrawingKit): Mesh {
  return flatMesh(geometryKit.cyl, 0x3b4147, 0.9, 3, 0.9, 0, 0, 0);
}
