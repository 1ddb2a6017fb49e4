import { Vector3 } from 'three';
import { RICOCHET_LOSS, tankMeshContact } from '../../../../engine/library';
import { segmentWithinRadius } from '../../../../math/segments';
import { toTriple } from '../../../../math/vectors';
import { FLIGHT_STEP, type SegmentContact } from '../../../planet-trajectory';
import type { EventFields } from '../../surface/world-event';
import type { CellPlanetRaiders } from './cell-planet-raiders';
import type { InfectedRaider } from './infected-raider';
import { RAIDER_SHELL } from './raider-figures';
import { ShellLook } from './shell-look';

export interface RaiderShell {
  readonly id: string;
  readonly owner: string;
  readonly p: Vector3;
  readonly v: Vector3;
  /** The point that was locked. */
  readonly target: Vector3;
  readonly look: ShellLook;
  age: number;
  alive: boolean;
  ricochets: number;
}

/** m: a shell is tested against the player's meshes within the first, and leaves a ricochet at the second. */
const PLAYER_REACH = 10;
const OFF_THE_ARMOUR = 0.18;
/** What the armour is told of it. */
const AMMO = { id: 'ap', velocity: RAIDER_SHELL.speed };

const from = new Vector3();
const flight = { kind: 'projectile' as const, time: 0 };

/** The raiders' shells in flight. They harm nothing but the player. */
export class RaiderShells {
  readonly list: RaiderShell[] = [];
  private nextShot = 1;

  constructor(private readonly manager: CellPlanetRaiders) {}

  fire(raider: InfectedRaider): void {
    const { ctx, scene, effects, mist } = this.manager.world;
    const { gun } = raider;
    if (this.list.length >= RAIDER_SHELL.most) this.drop(0);
    const id = `raider-shot-${this.nextShot++}`;
    const p = gun.muzzle.clone();
    const v = gun.discharge();
    const target = (gun.lockedTarget ?? p).clone();
    const look = new ShellLook(scene);
    look.follow(p, v);
    this.list.push({ id, owner: raider.id, p, v, target, look, age: 0, alive: true, ricochets: 0 });
    effects.impact(p, { radius: 2, color: 0xffd191 });
    mist.fx.muzzle(p, v.clone().normalize(), AMMO);
    ctx.enemyGunSound(p);
    raider.emit('raider-fire', { shotId: id, position: toTriple(p), velocity: toTriple(v), target: toTriple(target) });
  }

  step(dt: number): void {
    const { list } = this;
    for (const shell of list) this.fly(shell, dt);
    for (let index = list.length - 1; index >= 0; index--) if (!list[index]!.alive) this.drop(index);
  }

  state() {
    return this.list.map(({ id, owner, p, v, age, alive, target }) => {
      return { id, owner, position: toTriple(p), velocity: toTriple(v), age, alive, target: toTriple(target) };
    });
  }

  dispose(): void {
    while (this.list.length > 0) this.drop(0);
  }

  private drop(index: number): void {
    this.list.splice(index, 1)[0]!.look.dispose();
  }

  private fly(shell: RaiderShell, dt: number): void {
    for (let left = dt; left > 1e-8 && shell.alive; left -= FLIGHT_STEP) {
      const step = Math.min(FLIGHT_STEP, left);
      flight.time = this.manager.time - left;
      from.copy(shell.p);
      this.manager.world.physics.advance(shell.p, shell.v, step, flight);
      shell.age += step;
      this.collide(shell);
      if (shell.age > RAIDER_SHELL.lifetime) shell.alive = false;
    }
    shell.look.follow(shell.p, shell.v);
  }

  /** On the way from `from` to where it is now. */
  private collide(shell: RaiderShell): void {
    const { world, playerPosition } = this.manager;
    const { p } = shell;
    const ground = world.physics.groundContact(from, p, RAIDER_SHELL.radius);
    const cover = world.props.contact(from, p);
    const tank = segmentWithinRadius(from, p, playerPosition, PLAYER_REACH) && tankMeshContact(world.player, from, p);
    const scenery: SegmentContact | null = cover && (!ground || cover.fraction < ground.fraction) ? cover : ground;
    if (tank && (!scenery || tank.fraction < scenery.fraction)) this.strikePlayer(shell, tank);
    else if (scenery) {
      this.land(shell, scenery);
      const isCover = scenery === cover;
      this.report(shell, scenery, {
        target: isCover ? 'cover' : 'ground',
        part: isCover ? cover?.part : undefined,
        damage: 0,
      });
    }
  }

  private land(shell: RaiderShell, { point }: SegmentContact): void {
    shell.p.copy(point);
    shell.alive = false;
    this.manager.world.effects.impact(point, { radius: 5, color: 0xf0aa74 });
  }

  private strikePlayer(shell: RaiderShell, contact: NonNullable<ReturnType<typeof tankMeshContact>>): void {
    const { id: hitId, p, v } = shell;
    const { point, normal, mesh } = contact;
    this.land(shell, contact);
    const velocity = v.clone();
    const hit = { source: 'direct', hitId, point, normal, direction: velocity, velocity, ammo: AMMO };
    const result = this.manager.world.ctx.damage(RAIDER_SHELL.damage, 'СНАРЯД ЗАРАЖЁННОГО ТАНКА', hit);
    if (result?.status === 'ricochet' && result.reflection && shell.ricochets < RAIDER_SHELL.ricochets) {
      shell.alive = true;
      shell.ricochets++;
      v.fromArray(result.reflection).setLength(RICOCHET_LOSS * velocity.length());
      p.addScaledVector(normal, OFF_THE_ARMOUR);
    }
    const damage = result?.damage ?? RAIDER_SHELL.damage;
    this.report(shell, contact, { target: 'player', part: mesh.name, damage, status: result?.status });
  }

  private report({ id, owner }: RaiderShell, { point }: SegmentContact, outcome: EventFields): void {
    this.manager.emit('raider-impact', { id: owner, shotId: id, position: toTriple(point), ...outcome });
  }
}
