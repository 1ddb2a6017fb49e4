import { Vector3 } from 'three';
import { GRAVITY } from '../../../math/ballistics';
import { clamp } from '../../../math/scalars';
import type { FleetForms } from '../../../models/fleet/fleet-forms';
import type { DrawingKit } from '../../../models/kit/mesh-kit';
import type { BattleContext } from '../../contracts/battle-context';
import type { ExplosionEffect } from '../../contracts/effects';
import type { FlatTerrain } from '../../contracts/flat-terrain';
import type { PageHost } from '../../contracts/page-host';
import type { Projectiles } from '../rounds/projectiles';
import { BOMB, BOMBER_FLIGHT, BOMBER_WARNING, BomberPlane, buildBombModel } from './bomber-plane';

interface AirRaid {
  battle: BattleContext;
  kit: DrawingKit;
  forms: FleetForms;
  terrain: Pick<FlatTerrain, 'half' | 'halfZ'>;
  page: PageHost;
  rounds: Pick<Projectiles, 'spawnProjectile'>;
  explosionEffect: ExplosionEffect;
}

const WARNING_TIME = 6; // s
/** How far beyond the map's edges it is let go, m. */
const BEYOND = 380;

const place = new Vector3();
const velocity = new Vector3();

/** An air raid: one plane that flies over the player and drops a stick of bombs on him. */
export class Bomber extends BomberPlane {
  /** Fall speed, m/s. */
  vy = 0;
  private warning = WARNING_TIME;

  constructor(
    private readonly raid: AirRaid,
    readonly id: number,
  ) {
    super(raid.kit, raid.forms);
    const { random, player, ground, feed, sound, registry, scene } = raid.battle;
    this.g.rotation.order = 'YXZ';
    this.bombs = random.int(3, 4);
    const bearing = random.range(0, 2 * Math.PI);
    const { x, y, z } = player.pos;
    this.pos.set(x + BOMBER_FLIGHT.start * Math.sin(bearing), 0, z + BOMBER_FLIGHT.start * Math.cos(bearing));
    this.pos.y = Math.max(y + random.range(43, 54), ground.heightWithDeck(this.pos.x, this.pos.z) + 35);
    this.dir.set(x - this.pos.x, 0, z - this.pos.z).normalize();
    this.pose();
    scene.add(this.g);
    registry.entities.push(this);
    registry.updatables.push(this);

    this.warn(true);
    feed.message(BOMBER_WARNING);
    sound.tone(180, 180, 1.5, 0.12, 'sawtooth');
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

  override snapshot() {
    return { id: this.id, ...super.snapshot() };
  }

  private fly(dt: number): void {
    const { pos, dir, speed, raid } = this;
    const { ground } = raid.battle;
    pos.addScaledVector(dir, speed * dt);
    this.turnPropellers(dt);
    let height: number = BOMBER_FLIGHT.lowest;
    for (let ahead = 0; ahead <= 3; ahead += 0.5) {
      const way = speed * ahead;
      height = Math.max(
        height,
        ground.heightWithDeck(pos.x + dir.x * way, pos.z + dir.z * way) + BOMBER_FLIGHT.clearance,
      );
    }
    pos.y += clamp(height - pos.y, -BOMBER_FLIGHT.sink * dt, BOMBER_FLIGHT.climb * dt);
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
    if (!this.isOverTarget(away, pos.y - player.pos.y, GRAVITY)) return;
    this.drop = BOMB.gap;
    const bomb = raid.rounds.spawnProjectile({
      position: place.copy(pos).setY(pos.y - 1.5),
      velocity: velocity.copy(this.dir).multiplyScalar(speed).setY(-2),
      owner: 'b',
      damage: BOMB.damage,
      radius: BOMB.radius,
      model: buildBombModel(raid.kit),
    });
    // With too much in the air the bomb stays on board for another try.
    if (!bomb) return;
    bomb.originAircraft = this;
    this.bombs--;
    this.bombsDropped++;
  }

  protected shootDown(points: number, text: string): void {
    const { battle, explosionEffect } = this.raid;
    this.goDown();
    battle.feed.reward(points, text);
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

  private warn(on: boolean): void {
    this.raid.page.style('warn', 'opacity', on ? '1' : '0');
  }
}
