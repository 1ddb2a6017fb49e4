import { Color, type Object3D, Vector3 } from 'three';
import { fromLevel } from '../../math/attitude';
import { GOLDEN_ANGLE } from '../../math/golden-spiral';
import { lcgRandom } from '../../math/random-streams';
import { clamp, lerp } from '../../math/scalars';
import type { Point3 } from '../../math/vectors';
import type { GroundFrame } from '../contracts/ground-frame';
import { type BillowKind, Billows, MOST_BILLOWS } from './billows';
import { Chips } from './chips';

export interface PlumesParts {
  scene: Object3D;
  /** The camera's place. */
  eye: Point3;
  ground: GroundFrame;
  /** The graphics level; on the lowest there is half of everything. */
  quality(): number;
  /** The share of daylight that falls on smoke and dust; fire keeps its own. */
  light?: number;
}

const fireball: BillowKind = { opacity: 1, heat: 1.55, glow: 0.4, drag: 4.5, lift: 15, swell: 12, spread: 1.5 };
const column: BillowKind = {
  opacity: 0.85,
  heat: 0.85,
  glow: 0.22,
  drag: 1.3,
  lift: 3.2,
  swell: 3,
  spread: 1.9,
  behind: true,
};
const spurt: BillowKind = { opacity: 0.9, heat: 0, glow: 1, drag: 6, lift: -9, swell: 5, spread: 1.3, behind: true };
const dust: BillowKind = { opacity: 0.52, heat: 0, glow: 1, drag: 2.4, lift: 0.7, swell: 2.2, spread: 2 };
const spark: BillowKind = { opacity: 1, heat: 1.9, glow: 1.6, drag: 2.2, lift: -16, swell: 20, spread: 0.3 };
const flame: BillowKind = { opacity: 0.95, heat: 1.2, glow: 1.25, drag: 1.5, lift: 8, swell: 8, spread: 0.5 };
const soot: BillowKind = {
  opacity: 0.7,
  heat: 0,
  glow: 1,
  drag: 0.8,
  lift: 3.6,
  swell: 1.5,
  spread: 2.6,
  behind: true,
};
const vapour: BillowKind = { opacity: 0.6, heat: 0, glow: 1, drag: 1.4, lift: 5, swell: 2.6, spread: 2.2 };
const ash: BillowKind = { opacity: 0.8, heat: 0.8, glow: 0.1, drag: 0.6, lift: 8, swell: 1.2, spread: 3, behind: true };
const flash: BillowKind = { opacity: 1, heat: 1.6, glow: 0.5, drag: 16, lift: 4, swell: 45, spread: 1.5 };
const powder: BillowKind = { opacity: 0.55, heat: 0, glow: 1, drag: 4, lift: 1.5, swell: 9, spread: 2 };

const SOOT = new Color(0x6a645f);
const SMOKE = new Color(0x78736e);
const EARTH = new Color(0x7f6c58);
const DUST = new Color(0xbfb6a4);
const SPRAY = new Color(0xe4f1f4);
const POWDER = new Color(0xd8d5ca);

/** Blasts of a smaller radius only throw up earth, m. */
const LEAST_FIRE = 3.5;
const FAR = 140; // m

const way = new Vector3();
const place = new Vector3();
const aside = new Vector3();
const up = new Vector3();
/** The ground or the water under the effect that is being made. */
const floor = { up, level: 0.5, isWet: false };
const tint = new Color();

/** The shapes that fire, smoke and dust take. They have a stream of their own, so the game's chances stay as they are. */
export class Plumes {
  readonly billows: Billows;
  readonly chips: Chips;
  private readonly random = lcgRandom(1);

  constructor(private readonly parts: PlumesParts) {
    this.billows = new Billows(parts.scene, parts.eye, parts.light);
    this.chips = new Chips(parts.scene, parts.ground);
  }

  /** A ball of fire that cools and climbs; near the ground also spurts of earth and a skirt of dust, or of water. */
  blast(centre: Point3, radius: number): void {
    const over = this.findFloor(centre);
    const { isWet } = floor;
    // The largest blasts grow less than their reach: they must still fit into the frame.
    const size = 0.68 * radius ** 0.8;
    if (radius >= LEAST_FIRE && !(isWet && over < 0.5)) this.fireball(centre, over, size);
    if (over > 2 + 0.8 * size) return;
    place.copy(centre).addScaledVector(up, -over);
    this.spurts(place, size, isWet ? SPRAY : EARTH);
    this.skirt(place, size, isWet ? SPRAY : DUST);
    if (!isWet) this.scatter(place, this.scaledByQuality(3 * size), 7 * Math.sqrt(size), 0.2 + 0.04 * size, EARTH);
  }

  /** Tongues that follow one another until the fire's next puff is due, and the soot over them. */
  flames(foot: Point3, size: number): void {
    // Fires burn for long and by the dozen: far ones are plain, and they leave half of the billows to blasts.
    const isPlain =
      place.copy(foot).distanceTo(this.parts.eye as Vector3) > FAR || this.billows.count > MOST_BILLOWS / 2;
    const count = isPlain ? 1 : this.scaledByQuality(4);
    floor.level = this.parts.ground.up(foot, up).dot(foot) - size;
    for (let tongue = 0; tongue < count; tongue++) {
      this.heading(GOLDEN_ANGLE * tongue + this.range(0, 6), 0).multiplyScalar(this.range(0, 0.8) * size);
      const radius = Math.sqrt(size) * this.range(1.05, 1.6);
      const billow = this.billows.add(flame, place.addVectors(foot, way), floor, radius, this.range(0.7, 1.15));
      billow.velocity
        .copy(way)
        .multiplyScalar(-0.9)
        .addScaledVector(up, size * this.range(0.5, 1.6));
      billow.streak.copy(up).multiplyScalar(0.6);
      billow.colour.copy(SOOT);
      billow.age = (-0.4 * tongue) / count;
    }
    if (isPlain) return;
    floor.level += size;
    const billow = this.billows.add(soot, foot, floor, Math.sqrt(size) * this.range(1.1, 1.5), this.range(3, 4));
    billow.position.addScaledVector(up, size);
    fromLevel(up, this.range(-1, 1), 3, this.range(-1, 1), billow.velocity);
    billow.colour.copy(SOOT);
  }

  /** A jet of fire out of the barrel, and a ring of smoke round it. */
  muzzle(mouth: Point3, direction: Vector3): void {
    this.findFloor(mouth);
    for (let link = 0; link < 5; link++) {
      place.copy(mouth).addScaledVector(direction, 0.3 + 0.45 * link);
      const billow = this.billows.add(flash, place, floor, 0.85 + 0.24 * link, 0.24 + 0.03 * link);
      billow.velocity.copy(direction).multiplyScalar(14 * link);
      billow.colour.copy(POWDER);
    }
    const count = this.scaledByQuality(14);
    aside.crossVectors(direction, up).normalize();
    for (let puff = 0; puff < count; puff++) {
      const billow = this.billows.add(powder, mouth, floor, this.range(0.5, 0.65), this.range(0.8, 1.1));
      billow.velocity.copy(aside).applyAxisAngle(direction, (2 * Math.PI * puff) / count);
      billow.velocity.multiplyScalar(9).addScaledVector(direction, 15);
      billow.colour.copy(POWDER);
    }
  }

  /** Masonry of that colour breaks; `size` in m. */
  crumble(centre: Point3, size: number, colour: Color): void {
    this.findFloor(centre);
    const billow = this.billows.add(dust, centre, floor, size * this.range(0.8, 1.2), this.range(2.5, 4.5));
    billow.velocity.copy(this.heading(this.range(0, 2 * Math.PI), -0.3)).multiplyScalar(4);
    billow.colour.lerpColors(DUST, colour, 0.5);
    this.scatter(centre, this.scaledByQuality(4), 6, 0.5, colour);
  }

  /** One cloud of steam or chimney smoke that is sent off and then rises; its radius in m, its life in s. */
  cloud(point: Point3, velocity: Point3, radius: number, life: number, colour: Color): void {
    this.findFloor(point);
    const billow = this.billows.add(vapour, point, floor, radius * this.range(0.7, 1.2), life * this.range(0.8, 1.2));
    billow.velocity.set(this.range(-1, 1), this.range(-1, 1), this.range(-1, 1)).multiplyScalar(0.6 * radius);
    billow.velocity.add(velocity);
    billow.colour.copy(colour);
  }

  /** One link of a volcano's column: it leaves the vent aglow and climbs for ten seconds. Its radius in m. */
  ashColumn(vent: Point3, radius: number): void {
    this.findFloor(vent);
    const billow = this.billows.add(ash, vent, floor, radius * this.range(0.7, 1.25), this.range(8, 11));
    fromLevel(up, this.range(-7, 7), this.range(10, 20), this.range(-7, 7), billow.velocity);
    billow.colour.copy(SMOKE).multiplyScalar(this.range(1, 1.8));
  }

  /** Something heavy has come down. */
  thud(point: Point3, size: number): void {
    const over = this.findFloor(point);
    floor.level += Math.max(0, over - size);
    this.skirt(place.copy(point).addScaledVector(up, -Math.min(over, size)), size, floor.isWet ? SPRAY : DUST);
  }

  update(dt: number): void {
    this.billows.update(dt);
    this.chips.update(dt);
  }

  /** Sets `up` and `floor` for a place, and tells how high it lies over that floor, m. */
  private findFloor(point: Point3): number {
    const { ground } = this.parts;
    const water = ground.water(point);
    const over = water ? water.signedDistance : ground.altitude(point);
    floor.level = ground.up(point, up).dot(point) - over;
    floor.isWet = water !== undefined;
    return over;
  }

  private fireball(centre: Point3, over: number, size: number): void {
    const time = 0.95 * Math.sqrt(size);
    const lowest = over > size ? -0.8 : 0;
    const count = this.scaledByQuality(clamp(2.4 * size, 6, 20));
    for (let lobe = 0; lobe < count; lobe++) {
      const billow = this.billows.add(
        fireball,
        centre,
        floor,
        size * this.range(0.5, 0.85),
        time * this.range(0.7, 1.3),
      );
      this.heading(GOLDEN_ANGLE * lobe, lerp(lowest, 1, (lobe + 0.5) / count));
      billow.velocity.copy(way).multiplyScalar(fireball.drag * size * this.range(0.45, 1));
      billow.colour.copy(SOOT).multiplyScalar(this.range(0.7, 1.3));
    }
    for (let ray = this.scaledByQuality(2 * size); ray > 0; ray--) {
      const billow = this.billows.add(spark, centre, floor, 0.1 + 0.02 * size, this.range(0.35, 0.8));
      this.heading(GOLDEN_ANGLE * ray, this.range(lowest, 1));
      billow.velocity.copy(way).multiplyScalar(size * this.range(5, 9));
      billow.streak.copy(way).multiplyScalar(7);
      billow.colour.copy(SOOT);
    }
    const rising = this.scaledByQuality(clamp(size, 2, 8));
    for (let puff = 0; puff < rising; puff++) {
      const late = puff / rising;
      const billow = this.billows.add(column, centre, floor, size * lerp(0.6, 0.3, late), time * this.range(1.6, 2.2));
      this.heading(GOLDEN_ANGLE * puff, 0.96);
      billow.velocity.copy(way).multiplyScalar(size * lerp(2.2, 0.4, late));
      billow.colour.copy(SMOKE);
      billow.age = -time * (0.05 + 0.3 * late);
    }
  }

  private spurts(foot: Point3, size: number, colour: Color): void {
    const count = this.scaledByQuality(clamp(2.4 * size, 5, 16));
    for (let ray = 0; ray < count; ray++) {
      const life = 0.45 * Math.sqrt(size) * this.range(0.8, 1.2) + 0.3;
      const reach = size * this.range(0.8, 1.5);
      const billow = this.billows.add(spurt, foot, floor, reach * this.range(0.12, 0.21), life);
      this.heading(GOLDEN_ANGLE * ray, this.range(colour === SPRAY ? 0.9 : 0.5, 1));
      billow.velocity.copy(way).multiplyScalar(spurt.drag * reach);
      billow.streak.copy(way).multiplyScalar(reach / billow.radius - 1);
      billow.colour.copy(colour);
    }
  }

  private skirt(foot: Point3, size: number, colour: Color): void {
    const count = this.scaledByQuality(clamp(2 * size, 2, 14));
    const first = this.range(0, 2 * Math.PI);
    for (let puff = 0; puff < count; puff++) {
      const life = Math.sqrt(size) * (colour === SPRAY ? 1 : this.range(1.6, 2.6));
      const billow = this.billows.add(dust, foot, floor, Math.sqrt(size) * this.range(1.1, 1.7), life);
      this.heading(first + (2 * Math.PI * puff) / count, 0).multiplyScalar(size * this.range(1, 1.7));
      // It rolls along the slope that lies ahead of it.
      const rise = colour === SPRAY ? 0 : -this.parts.ground.altitude(aside.addVectors(foot, way));
      way.addScaledVector(up, rise + 0.4 * billow.radius);
      billow.floor += Math.min(0, rise);
      billow.velocity.copy(way).multiplyScalar(dust.drag);
      billow.colour.copy(colour);
    }
  }

  private scatter(from: Point3, count: number, speed: number, size: number, colour: Color): void {
    for (let chip = 0; chip < count; chip++) {
      this.heading(this.range(0, 2 * Math.PI), this.range(0.5, 0.98)).multiplyScalar(speed * this.range(0.5, 1.3));
      tint.copy(colour).multiplyScalar(this.range(0.6, 1));
      this.chips.add(from, way, size * this.range(0.5, 1.5), tint);
    }
  }

  /** A unit vector by its bearing and its upward share. */
  private heading(angle: number, rise: number): Vector3 {
    const level = Math.sqrt(1 - rise * rise);
    return fromLevel(up, level * Math.cos(angle), rise, level * Math.sin(angle), way);
  }

  private scaledByQuality(count: number): number {
    return Math.ceil(this.parts.quality() === 0 ? count / 2 : count);
  }

  private range(from: number, to: number): number {
    return lerp(from, to, this.random());
  }
}
