import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { FlightEnvelope } from '../../creature-assets';
import type { SpawnSite } from '../cave-life';
import { Creature } from './creature';
import type { Habitat } from './habitat';

/** It keeps this far above the floor or the player, m. */
const ALTITUDE = 12;
const CLIMB_RATE = 5; // m/s
/** It closes in only from farther than this, m. */
const HOVER_DISTANCE = 24;
const BAND_LIFETIME = 0.25; // s
const SPIT = { distance: 95 /* m */, angle: 0.35 /* rad */, cooldown: 4.2 /* s */, seconds: 0.5 };
/** Before an obstacle it turns away by so many rad for so many seconds, and creeps on and up at so many m/s. */
const AVOID = { turn: 1.7, seconds: 1.3, ahead: 5, up: 3 };
/** Under a low roof it is made smaller, within these factors. */
const SHRINK = { margin: 0.94, least: 0.45, most: 0.95 };

const trial = new Vector3();

/** It hovers above the player and spits fire. */
export class Bat extends Creature {
  /** The heights between which it may fly here; under a low roof `min` lies above `max`. */
  flightBand: { min: number; max: number };
  avoidUntil = 0;
  avoidYaw = 0;
  readonly contactRadius: number;
  private bandUntil = 0;

  constructor(world: Habitat, site: SpawnSite) {
    super(world, site);
    const { rig, pos } = this;
    pos.y += ALTITUDE + 4 * Math.sin(this.phase);
    this.flightBand = world.movement.flightLimits(pos, rig.flightEnvelope);
    if (this.flightBand.min > this.flightBand.max) this.shrink(rig.flightEnvelope!);
    pos.y = this.withinBand(pos.y);
    const { radius, top, bottom } = rig.flightEnvelope!;
    this.contactRadius = Math.hypot(radius, top, bottom);
    rig.action.time = (0.27 * this.index) % rig.action.getClip().duration;
    this.settle();
  }

  protected wantedYaw(): number {
    const { pos } = this.world.player;
    return this.clock < this.avoidUntil ? this.avoidYaw : Math.atan2(pos.x - this.pos.x, pos.z - this.pos.z);
  }

  protected act(dt: number, distance: number, error: number): void {
    const { rig, stateTime } = this;
    if (this.clock >= this.bandUntil) {
      this.flightBand = this.world.movement.flightLimits(this.pos, rig.flightEnvelope);
      this.bandUntil = this.clock + BAND_LIFETIME;
    }
    rig.g.rotation.z = -0.5 * clamp(error, -0.3, 0.3);
    rig.g.rotation.x = this.behavior === 'spitting' ? -0.12 * Math.exp(-5 * stateTime) : 0;
    if (this.behavior === 'stagger') {
      if (stateTime < this.species.stagger) return;
      this.transition('pursue');
      rig.play('Bat_Flying');
      return;
    }
    if (this.behavior === 'spitting' && stateTime >= SPIT.seconds) this.transition('pursue');
    this.fly(dt, distance);
    if (this.cooldown <= 0 && distance < SPIT.distance && Math.abs(error) < SPIT.angle) this.spit();
  }

  private fly(dt: number, distance: number): void {
    const { movement, player } = this.world;
    const { pos, yaw } = this;
    const wanted = this.withinBand(player.pos.y + ALTITUDE + 2 * Math.sin(2 * this.clock + this.phase));
    const climb = clamp(wanted - pos.y, -CLIMB_RATE * dt, CLIMB_RATE * dt);
    const way = distance > HOVER_DISTANCE && this.moving ? this.species.speed * dt : 0;
    trial.set(way * Math.sin(yaw), climb, way * Math.cos(yaw)).add(pos);
    if (!movement.canFly(this, trial)) {
      if (this.clock >= this.avoidUntil) {
        this.avoidUntil = this.clock + AVOID.seconds;
        this.avoidYaw = yaw + (this.index % 2 ? -AVOID.turn : AVOID.turn);
      }
      trial
        .set(AVOID.ahead * Math.sin(yaw), AVOID.up, AVOID.ahead * Math.cos(yaw))
        .multiplyScalar(dt)
        .add(pos);
      if (!movement.canFly(this, trial)) return;
    }
    pos.copy(trial);
  }

  private spit(): void {
    const { player, enemyShot } = this.world;
    this.cooldown = SPIT.cooldown;
    this.transition('spitting');
    enemyShot(this.aimPoint(), trial.copy(player.pos).setY(player.pos.y + 1));
    this.attacks++;
  }

  private withinBand(height: number): number {
    const { min, max } = this.flightBand;
    return min <= max ? clamp(height, min, max) : height;
  }

  private shrink({ radius, bottom, top }: FlightEnvelope): void {
    const { rig, flightBand } = this;
    const fit = 1 + (flightBand.max - flightBand.min) / (top - bottom);
    const scale = clamp(SHRINK.margin * fit, SHRINK.least, SHRINK.most);
    rig.g.scale.setScalar(scale);
    rig.flightEnvelope = { radius: scale * radius, bottom: scale * bottom, top: scale * top };
    this.radius *= scale;
    this.flightBand = this.world.movement.flightLimits(this.pos, rig.flightEnvelope);
  }
}
