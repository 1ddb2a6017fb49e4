import { Vector3 } from 'three';
import type { AmmoId } from '../../../../src/catalogues/ids';
import { roundSpec } from '../../../../src/catalogues/round-spec';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import { aimDirection, ballisticElevation, ballisticStep } from '../../../../src/math/ballistics';
import { angleDifference } from '../../../../src/math/scalars';
import type { Point3 } from '../../../../src/math/vectors';

/** Something to shoot at. */
export interface Mark {
  at: Point3;
  velocity?: Point3;
  /** A round that meets this has hit, wherever on it. */
  entity?: object;
  /** The rounds to try, in this order; no heavy shot and no laser when given. */
  only?: readonly AmmoId[];
}

const AGAINST_NIMBLE: readonly AmmoId[] = ['dart', 'lob', 'ap'];
const AGAINST_THINGS: readonly AmmoId[] = ['ap', 'lob', 'rocket', 'dart'];
/** Less charge throws a round higher, over a hill. */
const CHARGES = [1, 0.7, 0.5, 0.35, 0.25];
/** m, and the shares of its charge at which he begins to point it and has done so. */
const LASER = { reach: 880, radius: 42, lastMoment: 0.96, pointed: 0.98 };
/** rad: how far the gun tilts, and what one pixel of the mouse turns at most. */
const TILT = { lowest: -0.45, highest: 0.78 };
const PIXEL = 0.0022;

/** Looks along the arc before he fires, as a player does, and never fires what would hurt himself. */
export class Gunner {
  constructor(private readonly game: FlatGame) {}

  /** Fires whatever is loaded at the first mark that it reaches. False when no mark can be hit from here. */
  shoot(marks: readonly Mark[]): boolean {
    const { player, publicGame: keys, aim } = this.game;
    let canHit = false;
    for (const mark of marks) {
      const usual = ['enemy', 'bomber'].includes((mark.entity as GameEntity | undefined)?.kind ?? '')
        ? AGAINST_NIMBLE
        : AGAINST_THINGS;
      const heavy: AmmoId[] = player.heavy > 0 || mark.only ? [] : ['he'];
      for (const ammo of [...heavy, ...(mark.only ?? usual)]) {
        for (const charge of CHARGES) {
          const point = this.solve(mark, ammo, charge);
          if (!point) continue;
          canHit = true;
          if (ammo !== 'he' && player.reload > 0) return true;
          keys.ammo(ammo);
          aim.aimTurretAt(point.toArray(), ammo, charge);
          const { origin, velocity, round } = this.game.gun.launch(ammo === 'he');
          if (!this.hasRoom(origin, velocity, round.radius)) continue;
          keys.fire(ammo === 'he');
          return true;
        }
      }
    }
    return canHit;
  }

  /** Every step: charges the laser while a mark is in sight. True in the last moment, in which he points it. */
  burn(mark: Mark | undefined): boolean {
    const { player, publicGame: keys, laser } = this.game;
    const { cooldown, chargeProgress } = laser.current.state();
    keys.laser(mark !== undefined && cooldown <= 0);
    if (!mark || chargeProgress < LASER.lastMoment) return false;
    const way = new Vector3().copy(mark.at).sub(this.pivot());
    const turn = angleDifference(Math.atan2(way.x, way.z), player.yaw + player.ty);
    keys.aim(-turn / PIXEL, (player.elev - Math.asin(way.y / way.length())) / (0.55 * PIXEL));
    const { origin, direction } = this.game.gun.laserLaunch();
    const beam = direction.clone().setLength(LASER.reach);
    if (chargeProgress > LASER.pointed && !this.hasRoom(origin, beam, LASER.radius)) keys.laser(false);
    return true;
  }

  sees({ at, entity, only }: Mark): boolean {
    const from = this.pivot();
    const way = new Vector3().copy(at).sub(from);
    const tilt = Math.asin(way.y / way.length());
    if (only || way.length() > LASER.reach || tilt < TILT.lowest || tilt > TILT.highest) return false;
    const beyond = from.clone().addScaledVector(way, 1 + 10 / way.length());
    const met = this.game.combat.projectiles.surfaceShotContact(from, beyond, { owner: 'p' });
    return met !== undefined && this.isGood(met.point, met.hit === entity, at, LASER.radius);
  }

  /** Nothing stands in the way, or close beside it, for as long as a burst would reach back to the tank. */
  private hasRoom(origin: Vector3, velocity: Vector3, radius: number): boolean {
    const { combat, registry } = this.game;
    const near = registry.near(origin, 1.5 * radius, []);
    const end = origin.clone();
    ballisticStep(end, velocity.clone(), radius / velocity.length());
    const across = new Vector3(velocity.z, 0, -velocity.x).normalize();
    return [-1, -0.5, 0, 0.5, 1].every((aside) => {
      const from = origin.clone().addScaledVector(across, aside);
      const to = end.clone().addScaledVector(across, aside);
      return !combat.projectiles.surfaceShotContact(from, to, { owner: 'p', radius }, near);
    });
  }

  private pivot(): Vector3 {
    return this.game.player.t.pivot.getWorldPosition(new Vector3());
  }

  /** Where to aim, allowing for the mark's motion and the tank's own. */
  private solve({ at, velocity, entity }: Mark, ammo: AmmoId, charge: number): Vector3 | undefined {
    const { loadout, physics, combat, registry } = this.game;
    const { velocity: speed, radius } = roundSpec(ammo, loadout.model, charge, loadout.skin);
    const own = physics.tank?.velocity as Point3;
    const from = this.pivot();
    const point = new Vector3().copy(at);
    let tilt: number | undefined = 0;
    let time = 0;
    for (let round = 0; round < 3; round++) {
      const away = Math.hypot(point.x - from.x, point.z - from.z);
      tilt = ballisticElevation(away, point.y - from.y, speed);
      if (tilt === undefined || tilt < TILT.lowest || tilt > TILT.highest) return undefined;
      time = away / (speed * Math.cos(tilt));
      point.copy(at).addScaledVector(own as Vector3, -time);
      if (velocity) point.addScaledVector(velocity as Vector3, time);
    }
    const flight = aimDirection(Math.atan2(point.x - from.x, point.z - from.z), tilt, new Vector3());
    flight.multiplyScalar(speed).add(own);
    const meeting = point.clone().addScaledVector(own as Vector3, time);
    const pieces = Math.ceil((time * speed) / 20);
    for (let piece = 0, to = from.clone(); piece < pieces; piece++, from.copy(to)) {
      ballisticStep(to, flight, time / pieces);
      const near = registry.near(from, 30, []);
      const met = combat.projectiles.surfaceShotContact(from, to, { owner: 'p', radius }, near);
      if (met) return this.isGood(met.point, met.hit === entity, meeting, radius) ? point : undefined;
    }
    return this.isGood(meeting, true, meeting, radius) ? point : undefined;
  }

  private isGood(burst: Vector3, isDirect: boolean, mark: Point3, radius: number): boolean {
    const isSafe = burst.distanceTo(this.game.player.pos) > 1.1 * radius + 8;
    return isSafe && (isDirect || burst.distanceTo(mark as Vector3) < 0.5 * radius);
  }
}
