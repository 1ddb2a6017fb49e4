import { Vector3 } from 'three';
import type { CombatEffects, FireAndDust } from '../../../engine/library';
import { fromLevel } from '../../../math/attitude';
import { lcgRandom } from '../../../math/random-streams';
import type { Point3 } from '../../../math/vectors';
import type { GlobeHost } from '../world/collaborators';
import type { SmokeRecord } from './combat-callbacks';

/** Where it starts over its place and its size in m, its climb in m/s, its life in s. */
interface Puff {
  lift?: number;
  climb: number;
  size: number;
  life: number;
  colour: number;
  additive?: boolean;
}

const PUFFS = {
  dust: { climb: 1.2, size: 0.6, life: 0.6, colour: 0xb1a18c },
  steam: { climb: 2, size: 1.6, life: 1.8, colour: 0xb1b3a5 },
  smoke: { climb: 1, size: 0.55, life: 1.8, colour: 0x777570 },
  flame: { climb: 2, size: 0.55, life: 0.6, colour: 0xff8a35, additive: true },
  fire: { lift: 0.5, climb: 2, size: 3.7, life: 0.5, colour: 0xff7534 },
  fireSmoke: { lift: 3, climb: 1, size: 3.1, life: 1.4, colour: 0x77736c },
  exhaust: { lift: -1, climb: 3, size: 3.5, life: 0.45, colour: 0xff913f, additive: true },
  exhaustSmoke: { lift: 0.8, climb: 2, size: 4.2, life: 1.7, colour: 0x777570 },
  lava: { climb: 25, size: 2.5, life: 2.5, colour: 0xff5620, additive: true },
} as const satisfies Record<string, Puff>;

const WRECK = { puffsPerSecond: 6, lift: 0.8 /* m */, size: 2.2 /* m */ };
const ASH = 0x6e594e;
/** Between two puffs of `smoke`, whoever asks; s. */
const SMOKE_GAP = 0.12;

const up = new Vector3();
const place = new Vector3();
const drift = new Vector3();

/** The smoke and flames that things on the globe ask for, along the local up. */
export class GlobePuffs {
  private smokeAt = 0;
  private readonly random = lcgRandom(1);

  constructor(
    private readonly host: Pick<GlobeHost, 'surface' | 'physics'>,
    private readonly fx: CombatEffects,
    private readonly effects: FireAndDust['effects'],
  ) {}

  readonly steam = (position: Point3): void => this.puff(position, PUFFS.steam);

  readonly smoke = (position: Point3, size = 1.6): void => {
    const { elapsed } = this.host.physics;
    if (elapsed < this.smokeAt) return;
    this.smokeAt = elapsed + SMOKE_GAP;
    this.puff(position, PUFFS.smoke, size);
  };

  readonly combatFx = ({ point, fire, size, color }: SmokeRecord): void =>
    this.puff(point, fire ? PUFFS.flame : PUFFS.smoke, size, color);

  readonly ring = (position: Point3, radius = 4, seconds = 1, color = 0xffc066): void => {
    this.fx.impact(place.copy(position), { id: 'ring', color }, this.host.surface.upAt(position, up));
    this.effects.spawnShockRing(position, radius, seconds, color);
  };

  readonly erupt = (point: Vector3): void => {
    const { random } = this;
    this.host.surface.upAt(point, up);
    for (let cloud = 0; cloud < 5; cloud++) {
      fromLevel(up, 18 * (random() - 0.5), 16 + 19 * random(), 18 * (random() - 0.5), drift);
      this.fx.puff(point, drift, 3 + 3 * random(), 3 + 2 * random(), ASH);
    }
    this.puff(point, PUFFS.lava);
  };

  /** One step of a wreck's fire, which sinks into the crater under it. */
  readonly smoulder = (point: Point3, dt: number, age: number): void => {
    if (Math.floor(WRECK.puffsPerSecond * age) === Math.floor(WRECK.puffsPerSecond * (age - dt))) return;
    const { surface } = this.host;
    surface.surfacePoint(surface.upAt(point, up), WRECK.lift, place);
    this.effects.firePuff(place, WRECK.size);
    this.effects.smokePuff(place, WRECK.size);
  };

  dust(position: Point3): void {
    this.puff(position, PUFFS.dust);
    this.effects.sparkBurst(position, false);
  }

  fire(point: Point3): void {
    this.puff(point, PUFFS.fire);
    this.effects.firePuff(place, PUFFS.fire.size);
    this.puff(point, PUFFS.fireSmoke);
    this.effects.smokePuff(place, PUFFS.fireSmoke.size);
  }

  exhaust(position: Point3): void {
    this.puff(position, PUFFS.exhaust);
    this.effects.firePuff(place, PUFFS.exhaust.size);
    this.puff(position, PUFFS.exhaustSmoke);
    this.effects.smokePuff(place, PUFFS.exhaustSmoke.size);
  }

  /** Leaves its start in `place`. */
  private puff(point: Point3, puff: Puff, size = puff.size, colour = puff.colour): void {
    this.host.surface.upAt(point, up);
    place.copy(point).addScaledVector(up, puff.lift ?? 0);
    this.fx.puff(place, drift.copy(up).multiplyScalar(puff.climb), size, puff.life, colour, puff);
  }
}
