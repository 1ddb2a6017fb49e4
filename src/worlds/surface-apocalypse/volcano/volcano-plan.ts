import type { VolcanoPlan as GroundPlan } from '../../../engine/contracts/worlds/apocalypse';
import { GameplayRandom } from '../../../math/random-streams';
import { angleDifference, flatLength, lerp, smoothRamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';

/** A channel that lets the lava out of the crater. Azimuths are 0 along +z and a quarter turn along +x. */
export interface Outlet {
  /** Azimuth at its start, rad. */
  readonly angle: number;
  /** To either side, m. */
  readonly width: number;
  /** Phase of its meander, rad. */
  readonly bend: number;
  /** From the site to its end, m. */
  readonly length: number;
}

export interface VolcanoPlan extends GroundPlan {
  readonly seed: number;
  readonly site: Point3;
  /** Of the rim's waves and the outlets, rad. */
  readonly phase: number;
  readonly rimRadius: number;
  readonly outlets: readonly Outlet[];
  readonly lavaLevel: number;
  /** The rim's radius at an azimuth, m. */
  rim(azimuth: number): number;
  /** Azimuth of a channel's middle, so many metres from the site. */
  channelAngle(outlet: Outlet, distance: number): number;
}

const SALT = 2084764291;
const TURN = 2 * Math.PI;
/** Under the old summit, m. The boss stands on the island. */
const DEPTHS = { island: 6.5, lava: 8.1, channelMouth: 9.4, floor: 10.5 };
/** Metres of fall for each metre of a channel. */
const CHANNEL_GRADE = 0.32;
/** No channel cuts nearer to the site, m. */
const CHANNELS_FROM = 12;

function channelAngle({ angle, bend }: Outlet, distance: number): number {
  return angle + 0.065 * Math.sin(0.065 * distance + bend);
}

/** From the channel's middle, m. */
function across(outlet: Outlet, azimuth: number, distance: number): number {
  return Math.abs(angleDifference(azimuth, channelAngle(outlet, distance))) * distance;
}

export function planVolcano(seed: number, { x: siteX, y: summit, z: siteZ }: Point3): VolcanoPlan {
  const random = new GameplayRandom(seed ^ SALT);
  const phase = random.range(0, TURN);
  const radius = random.range(66, 76);
  const rimRadius = random.range(24, 28);
  const count = 3 + Math.floor(2 * random.next());
  const outlets = Array.from({ length: count }, (_, index) => ({
    angle: phase + (index * TURN) / count + random.range(-0.15, 0.15),
    width: random.range(2.6, 4.4),
    bend: random.range(0, TURN),
    length: radius + random.range(16, 32),
  }));

  const rim = (azimuth: number): number =>
    rimRadius + 2.5 * Math.sin(3 * azimuth + phase) + 1.3 * Math.sin(7 * azimuth - phase);

  function mask(x: number, z: number): number {
    const distance = flatLength(x - siteX, z - siteZ);
    const azimuth = Math.atan2(x - siteX, z - siteZ);
    const edge = radius + 5 * Math.sin(5 * azimuth + phase) + 2 * Math.sin(11 * azimuth);
    let share = smoothRamp((edge - distance) / 17);
    for (const outlet of outlets) {
      if (distance <= CHANNELS_FROM || distance >= outlet.length + 5) continue;
      const beside = smoothRamp((outlet.width + 5 - across(outlet, azimuth, distance)) / 5);
      share = Math.max(share, beside * smoothRamp((outlet.length + 5 - distance) / 15));
    }
    return share;
  }

  function coneHeight(distance: number, azimuth: number, current: number): number {
    const rimAt = rim(azimuth);
    const swell = 4 + 2.2 * Math.sin(5 * azimuth + phase);
    if (distance >= radius) return current;
    if (distance >= rimAt) return current + swell * Math.exp(-(((distance - rimAt) / 9) ** 2));
    const floor = -lerp(DEPTHS.island, DEPTHS.floor, smoothRamp((distance - 9) / 6));
    const crest = swell + 0.9 * Math.sin(11 * azimuth - phase);
    return summit + lerp(floor, crest, smoothRamp((distance - rimAt + 8) / 8));
  }

  function height(x: number, z: number, current: number): number {
    const distance = flatLength(x - siteX, z - siteZ);
    const azimuth = Math.atan2(x - siteX, z - siteZ);
    let ground = coneHeight(distance, azimuth, current);
    if (distance <= CHANNELS_FROM) return ground;
    const bed = summit - DEPTHS.channelMouth - CHANNEL_GRADE * Math.max(0, distance - 14);
    for (const outlet of outlets) {
      if (distance > outlet.length + 14 || ground <= bed) continue;
      const beside = smoothRamp((outlet.width + 7 - across(outlet, azimuth, distance)) / 5);
      const along = smoothRamp((distance - 10) / 5) * smoothRamp((outlet.length + 14 - distance) / 14);
      ground = lerp(ground, bed, beside * along);
    }
    return ground;
  }

  const site = { x: siteX, y: summit, z: siteZ };
  const lavaLevel = summit - DEPTHS.lava;
  return { seed: seed >>> 0, site, phase, radius, rimRadius, outlets, lavaLevel, rim, channelAngle, mask, height };
}
