import { type Object3D, Vector3 } from 'three';
import { roundSpec } from '../../../../catalogues/round-spec';
import { CombatEffects } from '../../../../engine/library';
import { clamp } from '../../../../math/scalars';
import type { PlanetTerrain } from '../../../planet-trajectory';
import type { WorldEvent } from '../../surface/world-event';

/** Deep enough to show against the pale sky. */
const COLOURS = [0x3f9488, 0xf3d9a0, 0xd47f92, 0x5fb4a2];
const FLASH = 0xffbd66;
/** Of a cloud: a share of the burst's radius within limits in m, and its puffs. */
const CLOUD = { share: 0.3, least: 1.6, most: 10, puffs: 10 };
const GOLDEN_ANGLE = 2.399;

const point = new Vector3();
const drift = new Vector3();

/** What a shot leaves in the air: smoke at the muzzle, and a spray of cytoplasm wherever something bursts. */
export class ShotMist {
  /** The damaged tank smokes through it too, and that steps it. */
  readonly fx: CombatEffects;

  constructor(scene: Object3D, surface: Pick<PlanetTerrain, 'upAt'>) {
    this.fx = new CombatEffects(scene, { surface });
  }

  event({ type, position, ammo, radius }: WorldEvent): void {
    if (!position) return;
    if (type === 'contact') this.spray(point.fromArray(position), roundSpec(String(ammo)).radius);
    else if (type === 'cell-blast') this.spray(point.fromArray(position), Number(radius));
  }

  private spray(place: Vector3, radius: number): void {
    const { fx } = this;
    const size = clamp(CLOUD.share * radius, CLOUD.least, CLOUD.most);
    fx.puff(place, fx.offset(place, 0, size, 0, drift), size, 0.3, FLASH, { additive: true });
    for (let puff = 0; puff < CLOUD.puffs; puff++) {
      // The first go up in a column, the last roll out along the ground.
      const out = (puff + 1) / CLOUD.puffs;
      const angle = GOLDEN_ANGLE * puff;
      fx.offset(place, out * Math.cos(angle), 1.5 - 1.3 * out, out * Math.sin(angle), drift).multiplyScalar(2 * size);
      fx.puff(place, drift, 0.75 * size, 1.9 - 0.6 * out, COLOURS[puff % COLOURS.length]);
    }
  }
}
