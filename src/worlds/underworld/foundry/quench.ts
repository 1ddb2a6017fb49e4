import { Vector3 } from 'three';
import type { CaveGround } from '../cave-ground';

/** Seconds between two liftings of the floor, and between two rows of steam. */
const LIFT_INTERVAL = 0.1;
const STEAM_INTERVAL = 0.12;
const STEAM_PLACES = [-8, 0, 8]; // m

const at = new Vector3();
const drift = new Vector3();

/** Runs the cooling in the world's step: floor, steam and the word that it is done. */
export class Quench {
  private sinceLift = 0;
  private sinceSteam = 0;

  constructor(private readonly cave: CaveGround) {}

  update(dt: number): void {
    const { ctx, cooling, floor, navigation } = this.cave;
    if (!cooling.active) return;
    cooling.age += dt;
    if (cooling.ready) return;
    this.steam(dt);
    this.sinceLift += dt;
    if (this.sinceLift < LIFT_INTERVAL) return;
    cooling.update(this.sinceLift);
    this.sinceLift = 0;
    floor.refreshTerrain(cooling.range);
    if (!cooling.ready) return;
    navigation.invalidate();
    ctx.message('ЛАВА ЗАСТЫЛА. БАЗАЛЬТОВЫЙ ПРОЕЗД ДЕРЖИТ ТАНК.');
  }

  private steam(dt: number): void {
    const { cooling, effects } = this.cave;
    this.sinceSteam += dt;
    if (this.sinceSteam <= STEAM_INTERVAL) return;
    this.sinceSteam = 0;
    const z = Math.min(cooling.z1, cooling.front ?? cooling.z0);
    for (const x of STEAM_PLACES) effects.steam(at.set(x, 2, z), drift.set(0.12 * x, 5, 1), 2.2);
  }
}
