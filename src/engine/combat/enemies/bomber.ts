import { type Group, type Mesh, Vector3 } from 'three';
import { GRAVITY } from '../../../math/ballistics';
import { clamp } from '../../../math/scalars';
import { type Triple, toTriple } from '../../../math/vectors';
import { disposeDetails } from '../../../models/details/detail-boxes';
import { buildBomberModel } from '../../../models/fleet/bomber-model';
import type { FleetForms } from '../../../models/fleet/fleet-forms';
import { pointInFleetMesh, segmentHitFleetMesh } from '../../../models/fleet/fleet-hits';
import type { DrawingKit } from '../../../models/kit/mesh-kit';
import type { BattleContext } from '../../contracts/battle-context';
import type { ExplosionEffect } from '../../contracts/effects';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { EntityContact, GameEntity } from '../../contracts/game-entity';
import type { PageHost } from '../../contracts/page-host';
import type { Projectiles } from '../rounds/projectiles';

export interface AirRaid {
  battle: BattleContext;
  kit: DrawingKit;
  forms: FleetForms;
  terrain: Pick<FlatTerrain, 'half' | 'halfZ'>;
  page: PageHost;
  rounds: Pick<Projectiles, 'spawnProjectile'>;
  explosionEffect: ExplosionEffect;
}

const START_DISTANCE = 340; // m
const SPEED = 47; // m/s
const PROPELLER = 40; // rad/s
const WARNING_TIME = 6; // s
const LOWEST_FLIGHT = 48; // m
const CLEARANCE = 32; // m over the ground of the next three seconds
const CLIMB = 24; // m/s
const SINK = 12; // m/s
/** Between two bombs of a stick, s. */
const BOMB_GAP = 0.32;
const BOMB = { damage: 110, radius: 27 };
/** How far beyond the map's edges it is let go, m. */
const BEYOND = 380;
const REWARD = 320;

const place = new Vector3();
const velocity = new Vector3();

/** An air raid: one plane that flies over the player and drops a stick of bombs on him. */
export class Bomber implements GameEntity {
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
  speed = SPEED;
  bombs: number;
  bombsDropped = 0;
  /** Seconds to the next bomb. */
  drop = 0;
  hp = 52;
  alive = true;
  /** Shot down, on its way to the ground. */
  dead = false;
  rewarded = false;
  crashed = false;
  /** Fall speed, m/s. */
  vy = 0;
  private warning = WARNING_TIME;

  constructor(
    private readonly raid: AirRaid,
    readonly id: number,
  ) {
    const { battle, kit, forms } = raid;
    const { random, player, ground, feed, sound, registry, scene } = battle;
    const { g, parts, engines } = buildBomberModel(kit, forms);
    this.g = g;
    g.rotation.order = 'YXZ';
    this.hitMeshes = parts;
    this.engines = engines;
    this.bombs = random.int(3, 4);
    const bearing = random.range(0, 2 * Math.PI);
    const { x, y, z } = player.pos;
    this.pos.set(x + START_DISTANCE * Math.sin(bearing), 0, z + START_DISTANCE * Math.cos(bearing));
    this.pos.y = Math.max(y + random.range(43, 54), ground.heightWithDeck(this.pos.x, this.pos.z) + 35);
    this.dir.set(x - this.pos.x, 0, z - this.pos.z).normalize();
    this.pose();
    scene.add(g);
    registry.entities.push(this);
    registry.updatables.push(this);

    this.warn(true);
    feed.message('САМОЛЁТ: ПРЯМОЕ ПОПАДАНИЕ ИЛИ ФУГАС ВБЛИЗИ');
    sound.tone(180, 180, 1.5, 0.12, 'sawtooth');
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
    if (this.hp === 0) this.shootDown();
    return before - this.hp;
  }

  blast(centre: Vector3, radius: number, damage: number): void {
    const away = this.pos.distanceTo(centre);
    if (Number.isFinite(radius) && radius > 0 && away <= radius) this.hitDamage(damage * (1 - away / radius));
  }

  /** Shows the plane where it is, on its way. */
  pose(): void {
    this.g.position.copy(this.pos);
    this.g.rotation.set(0, Math.atan2(this.dir.x, this.dir.z), 0);
  }

  /** False once it is gone. */
  update(dt: number): boolean {
    if (!this.alive) return false;
    if (this.warning > 0) {
      this.warning -= dt;
      if (this.warning <= 0) this.warn(false);
    }
    if (this.dead) this.fall(dt);
    else this.fly(dt);
    return this.alive;
  }

  snapshot() {
    const { id, speed, hp, alive, dead, bombs, bombsDropped, rewarded, crashed } = this;
    const position: Triple = toTriple(this.pos);
    const direction: Triple = toTriple(this.dir);
    return { id, position, direction, speed, hp, alive, dead, bombs, bombsDropped, rewarded, crashed };
  }

  private fly(dt: number): void {
    const { pos, dir, speed, raid } = this;
    const { ground } = raid.battle;
    pos.addScaledVector(dir, speed * dt);
    for (const engine of this.engines) engine.rotateY(PROPELLER * dt);
    let height = LOWEST_FLIGHT;
    for (let ahead = 0; ahead <= 3; ahead += 0.5) {
      const way = speed * ahead;
      height = Math.max(height, ground.heightWithDeck(pos.x + dir.x * way, pos.z + dir.z * way) + CLEARANCE);
    }
    pos.y += clamp(height - pos.y, -SINK * dt, CLIMB * dt);
    if (pos.y < ground.heightWithDeck(pos.x, pos.z) + 5) {
      this.goDown();
      this.vy = -4;
    }
    this.pose();
    this.bomb(dt);
    const { half, halfZ } = raid.terrain;
    if (Math.abs(pos.x) > half + BEYOND || Math.abs(pos.z) > halfZ + BEYOND) this.leave();
  }

  private bomb(dt: number): void {
    const { pos, speed, raid } = this;
    const { player } = raid.battle;
    this.drop -= dt;
    if (this.bombs === 0 || this.drop > 0) return;
    const away = Math.hypot(player.pos.x - pos.x, player.pos.z - pos.z);
    const fallTime = Math.sqrt((2 * Math.max(4, pos.y - player.pos.y)) / GRAVITY);
    if (away <= 10 || away >= speed * fallTime + 16) return;
    this.drop = BOMB_GAP;
    const bomb = raid.rounds.spawnProjectile({
      position: place.copy(pos).setY(pos.y - 1.5),
      velocity: velocity.copy(this.dir).multiplyScalar(speed).setY(-2),
      owner: 'b',
      ...BOMB,
      model: raid.kit.flatMesh(raid.kit.geometryKit.cyl, 0x3b4147, 0.9, 3, 0.9, 0, 0, 0),
    });
    // With too much in the air the bomb stays on board for another try.
    if (!bomb) return;
    bomb.originAircraft = this;
    this.bombs--;
    this.bombsDropped++;
  }

  private shootDown(): void {
    const { battle, explosionEffect } = this.raid;
    this.goDown();
    if (!this.rewarded) battle.feed.reward(REWARD, 'САМОЛЁТ СБИТ');
    this.rewarded = true;
    explosionEffect(this.pos, 12, {});
    battle.feed.message('ВОЗДУШНАЯ ЦЕЛЬ ПОРАЖЕНА');
  }

  private goDown(): void {
    this.dead = true;
    this.vy = 0;
    this.bombs = 0;
    this.warning = 0;
    this.warn(false);
  }

  private fall(dt: number): void {
    const { pos, dir, g, raid } = this;
    const { effects, ground } = raid.battle;
    this.vy -= 0.55 * GRAVITY * dt;
    pos.y += this.vy * dt;
    pos.addScaledVector(dir, 0.7 * this.speed * dt);
    g.position.copy(pos);
    g.rotation.z += 6 * dt;
    g.rotation.x += 1.2 * dt;
    for (let puff = 0; puff < 3; puff++) effects.smokePuff(pos, 1.6);
    effects.firePuff(pos, 1.4);
    if (pos.y < ground.heightWithDeck(pos.x, pos.z) + 2) this.crash();
  }

  private crash(): void {
    const { explode, detach, random, registry } = this.raid.battle;
    explode(this.pos, 34, 80, 1.6);
    for (const mesh of this.hitMeshes) {
      const x = random.range(-12, 12);
      const y = random.range(4, 14);
      detach(mesh, velocity.set(x, y, random.range(-12, 12)), 9);
    }
    registry.hazards.push({ p: this.pos.clone(), t: 22, s: 3, hazard: false });
    this.crashed = true;
    this.leave();
  }

  private leave(): void {
    this.alive = false;
    this.g.removeFromParent();
    disposeDetails(this.g);
  }

  private warn(on: boolean): void {
    this.raid.page.style('warn', 'opacity', on ? '1' : '0');
  }
}
