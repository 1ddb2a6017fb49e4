import { Vector3 } from 'three';
import { angleDifference, flatLength } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { FlightEnvelope } from '../../creature-assets';
import { LOWEST_DRY_GROUND } from '../layout/floor-profile';
import type { CaveExpanse } from '../rock/cave-expanse';
import type { CaveSurface } from '../rock/cave-surface';
import type { CaveNavigation } from './cave-navigation';
import { HIGHEST_STEP, LONGEST_LUNGE, STEP_SEARCH, type Walker } from './walker';

const USUAL_ENVELOPE: Readonly<FlightEnvelope> = { radius: 7, bottom: -3, top: 6 };
const USUAL_STEP = 0.2; // m
const LANDING = { landing: true };
/** Kept between a flier and the rock, m. */
const FLIGHT_MARGIN = 0.6;
/** A deck overhead counts as a roof so much lower, and only when it is at least so high; m. */
const DECK_DEPTH = 6;
/** Headings that are tried beside the wanted one, rad. */
const SWERVES = [0.7, -0.7, 1.3, -1.3, Math.PI / 2, -Math.PI / 2, 2, -2];
const DETOUR_TIME = 0.5; // s

const spot = new Vector3();
const probe = new Vector3();
const way = new Vector3();
const arcFrom = new Vector3();
const arcTo = new Vector3();
const from = new Vector3();
const to = new Vector3();

/** The creatures know nothing of the cave's shape: here they ask where they can step, leap and fly. */
export class CaveMovement {
  private readonly expanse: CaveExpanse;
  private readonly overhead: CaveSurface[] = [];

  constructor(readonly navigation: CaveNavigation) {
    this.expanse = navigation.host.expanse;
  }

  walkObstructed(start: Readonly<Point3>, end: Readonly<Point3>, walker?: Walker): boolean {
    return this.navigation.obstacles.blocksWalk(start, end, walker?.body);
  }

  /** Sets the walker's `walkBlock` and `waitingFor`. */
  canWalk(walker: Walker, { x, z }: Readonly<Point3>): boolean {
    const { navigation, expanse } = this;
    const { pos } = walker;
    walker.walkBlock = 'rock';
    const ground = expanse.support(x, z, pos.y + STEP_SEARCH);
    if (ground < LOWEST_DRY_GROUND || Math.abs(ground - pos.y) > HIGHEST_STEP) return false;
    if (this.isCrowded(walker, spot.set(x, ground, z))) return false;

    const { halfWidth } = walker.species.build;
    way.set(x - pos.x, 0, z - pos.z).normalize();
    for (let side = -halfWidth; side <= halfWidth; side += 2 * halfWidth) {
      if (!navigation.hasFooting(x + way.z * side, z - way.x * side, ground)) return false;
    }
    spot.addScaledVector(way, walker.radius + 1);
    spot.y = expanse.support(spot.x, spot.z, ground + STEP_SEARCH);
    if (Math.abs(spot.y - ground) > HIGHEST_STEP || !navigation.sight(pos, spot, halfWidth, walker)) return false;
    walker.walkBlock = null;
    walker.waitingFor = null;
    return true;
  }

  /** The heading to walk now; the walker's own when nothing works. */
  walkYaw(walker: Walker, target: Readonly<Point3>): number {
    const waypoint = this.navigation.guide(walker, target);
    if (!waypoint) return walker.yaw;
    const now = this.navigation.host.clock();
    const [x, z] = [waypoint.x - walker.pos.x, waypoint.z - walker.pos.z];
    const wanted = Math.atan2(x, z);
    const reach = Math.min(walker.radius + 3, flatLength(x, z));
    const detour = walker.walkDetour && walker.walkDetour.until > now ? walker.walkDetour : undefined;
    let isCrowded = false;
    // Straight on, then the detour that it is on, then ever wider.
    for (let turn = -2; turn < SWERVES.length; turn++) {
      const offset = turn === -2 ? 0 : turn >= 0 ? SWERVES[turn] : detour && angleDifference(detour.yaw, wanted);
      if (offset === undefined) continue;
      const yaw = wanted + offset;
      if (this.canHead(walker, yaw, reach)) {
        walker.walkDetour = offset === 0 ? null : (detour ?? { yaw, until: now + DETOUR_TIME });
        return yaw;
      }
      isCrowded ||= walker.walkBlock === 'crowd';
    }
    const route = { remaining: 0, ...walker.walkRoute };
    walker.walkRoute = isCrowded
      ? { ...route, mode: 'yield', waitingFor: walker.waitingFor }
      : { ...route, mode: 'blocked' };
    return walker.yaw;
  }

  canLunge(walker: Walker, target: Readonly<Point3>): boolean {
    const { navigation } = this;
    const { pos, radius } = walker;
    const { halfWidth, probes, lungeHeight } = walker.species.build;
    const reach = Math.min(LONGEST_LUNGE, way.set(target.x - pos.x, 0, target.z - pos.z).length());
    const landing = spot.copy(pos).addScaledVector(way.normalize(), reach);
    landing.y = navigation.floor(landing);
    if (!navigation.space(walker, landing, LANDING).allowed || !navigation.traversable(pos, landing, halfWidth))
      return false;

    const pieces = Math.max(12, Math.ceil(landing.distanceTo(pos) / 2));
    const [low, high] = probes;
    arcTo.copy(pos);
    for (let piece = 1; piece <= pieces; piece++) {
      arcFrom.copy(arcTo);
      arcTo.lerpVectors(pos, landing, piece / pieces).y += Math.sin((Math.PI * piece) / pieces) * lungeHeight;
      const isBlocked =
        this.arcMeets(walker, 0, low) ||
        this.arcMeets(walker, 0, high) ||
        this.arcMeets(walker, -1.5 * radius, low) ||
        this.arcMeets(walker, 1.5 * radius, low);
      if (isBlocked) return false;
    }
    return true;
  }

  canFly(flier: Walker, target: Readonly<Point3>): boolean {
    const { expanse } = this;
    const { radius, bottom, top } = flier.rig?.flightEnvelope ?? USUAL_ENVELOPE;
    const { x, y, z } = target;
    if (Math.abs(x) > expanse.half - radius || Math.abs(z) > expanse.halfZ - radius) return false;
    if (y + bottom < this.navigation.host.height(x, z) + FLIGHT_MARGIN) return false;
    if (y + top > expanse.ceilingY(x, z) - FLIGHT_MARGIN) return false;
    const length = way.subVectors(target, flier.pos).length();
    if (length < 1e-6) return true;
    const lookAhead = flatLength(way.x, way.z) < 1e-6 ? 0.35 : radius + 1;
    way.setLength(length + lookAhead);
    return !(
      this.flightMeets(flier, -radius, 3) ||
      this.flightMeets(flier, 0, bottom) ||
      this.flightMeets(flier, 0, 3) ||
      this.flightMeets(flier, 0, top) ||
      this.flightMeets(flier, radius, 3)
    );
  }

  /** The heights between which a flier may be over a point; under a low roof `min` lies above `max`. */
  flightLimits(
    point: Readonly<Point3>,
    { bottom, top }: Readonly<FlightEnvelope> = USUAL_ENVELOPE,
  ): { min: number; max: number } {
    const { expanse } = this;
    const { x, y, z } = point;
    const ground = expanse.support(x, z, y + 1);
    let roof = expanse.ceilingY(x, z);
    for (const sheet of expanse.sheetsNear(point, point, 0, this.overhead)) {
      const depth = sheet.surfaceKind === 'deck' ? DECK_DEPTH : 0;
      if (depth > 0 && sheet.pos.y < ground + depth) continue;
      const height = sheet.heightAt(x, z);
      if (height !== undefined && height > ground + 2) roof = Math.min(roof, height - depth);
    }
    return { min: ground - bottom + FLIGHT_MARGIN, max: roof - top - FLIGHT_MARGIN };
  }

  private isCrowded(walker: Walker, point: Readonly<Point3>): boolean {
    const space = this.navigation.space(walker, point);
    if (space.allowed) return false;
    walker.walkBlock = 'crowd';
    walker.waitingFor = space.actor;
    return true;
  }

  /** The next step has room, and the way is free for so many metres and a body's length ahead. */
  private canHead(walker: Walker, yaw: number, reach: number): boolean {
    way.set(Math.sin(yaw), 0, Math.cos(yaw));
    if (this.isCrowded(walker, probe.copy(walker.pos).addScaledVector(way, walker.walkStep ?? USUAL_STEP)))
      return false;
    return this.canWalk(walker, probe.copy(walker.pos).addScaledVector(way, reach));
  }

  /** The piece of the arc at hand, so far to the side and above. */
  private arcMeets(walker: Walker, side: number, height: number): boolean {
    from.set(way.z * side, height, -way.x * side);
    to.addVectors(from, arcTo);
    return this.walkObstructed(from.add(arcFrom), to, walker);
  }

  /** The flight at hand, so far to the side and above. */
  private flightMeets({ pos, yaw, body }: Walker, side: number, height: number): boolean {
    from.set(Math.cos(yaw) * side, height, -Math.sin(yaw) * side).add(pos);
    return this.navigation.obstacles.blocksFlight(from, to.addVectors(from, way), body);
  }
}
