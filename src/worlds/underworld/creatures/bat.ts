import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { FlightEnvelope } from '../../creature-assets';
import type { ArmedCave } from '../blasts/cave-battle';
import { enemyShot } from '../blasts/cave-rounds';
import type { SpawnSite } from '../cave-life';
import { Creature } from './creature';
import type { Species } from './traits';

/** It keeps this far above the floor or the player, m. */
const ALTITUDE = 12;
const CLIMB_RATE = 5; // m/s
/** It closes in only from farther than this, m. */
const HOVER_DISTANCE = 24;
const BAND_LIFETIME = 0.25; // s
const SPIT = { distance: 95 /* m */, angle: 0.35 /* rad */, cooldown: 4.2 /* s */, seconds: 0.5 };
/** Seconds until it looks again whether rock hides the tank. */
const BLIND_TIME = 0.5;
/**
 * Before an obstacle it looks for a way round: the first heading, nearest to its own, that is free for so many metres.
 * The farthest takes it out of a hall and past its corner.
 */
const DETOUR = { turns: [0.7, 1.3, 2, 2.6, Math.PI], reaches: [32, 12, 5] };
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

  constructor(world: ArmedCave, site: SpawnSite, species: Species) {
    super(world, site, species);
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
    const isOnDetour = this.clock < this.avoidUntil;
    const way = this.moving && (isOnDetour || distance > HOVER_DISTANCE) ? this.species.speed * dt : 0;
    const ahead = (rise: number) => trial.set(way * Math.sin(yaw), rise, way * Math.cos(yaw)).add(pos);
    if (movement.canFly(this, ahead(climb)) || (way > 0 && movement.canFly(this, ahead(0)))) pos.copy(trial);
    else if (!isOnDetour) this.lookForDetour();
  }

  private lookForDetour(): void {
    const { pos, yaw, index } = this;
    const side = index % 2 ? -1 : 1;
    for (const reach of DETOUR.reaches) {
      for (const turn of DETOUR.turns) {
        for (const heading of [yaw + side * turn, yaw - side * turn]) {
          trial.set(reach * Math.sin(heading), 0, reach * Math.cos(heading)).add(pos);
          if (!this.world.movement.canFly(this, trial)) continue;
          this.avoidYaw = heading;
          this.avoidUntil = this.clock + reach / this.species.speed;
          return;
        }
      }
    }
  }

  private spit(): void {
    const { player, rounds, expanse } = this.world;
    const mouth = this.aimPoint();
    trial.copy(player.pos).y += 1;
    if (expanse.blocks(mouth, trial)) {
      this.cooldown = BLIND_TIME;
      return;
    }
    this.cooldown = SPIT.cooldown;
    this.transition('spitting');
    enemyShot(rounds, mouth, trial);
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
