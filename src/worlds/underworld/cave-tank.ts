import type { SurfaceConditions } from '../../engine/contracts/ground-queries';
import { drySoil, GroundExposure, STANDSTILL } from '../../engine/library';
import type { CaveGround } from './cave-ground';
import { surfaceAt } from './floor/ground-kinds';
import { LOWEST_DRY_GROUND } from './layout/floor-profile';

const LAVA_DAMAGE = 35; // hit points a second
/** Below this height, or this near the world's edge, the tank is lost; m. */
const LOWEST = -30;
const EDGE = 3;

/** The player's tank on the cave's ground: basalt, lava and the sea. */
export class CaveTank {
  /** Written anew on every step. */
  readonly soil = { kind: 'dry', ...drySoil('БАЗАЛЬТ') };
  private readonly exposure = new GroundExposure();

  constructor(private readonly cave: CaveGround) {}

  surface(x: number, z: number): Readonly<SurfaceConditions> {
    return surfaceAt(x, z, this.cave.ground(x, z));
  }

  /** One step, with the physics step in its middle. */
  drive(dt: number): void {
    const { ctx, physics, driver, ground } = this.cave;
    const { player } = ctx;
    const command = player.alive ? ctx.drive() : STANDSTILL;
    const surface = this.surface(player.pos.x, player.pos.z);
    const reading = this.exposure.update(dt, surface, Math.abs(player.sp), command.throttle, ctx.spec.mud);
    driver.tendTracks(dt, surface.depth);
    driver.drive(command, Object.assign(this.soil, surface, reading), ground, dt);
    physics.step(dt);
    driver.syncTank();
    if (surface.kind === 'lava' && player.pos.y < LOWEST_DRY_GROUND) this.hurt(LAVA_DAMAGE * dt, 'ЛАВА');
    if (reading.damage > 0 && !physics.recoveryActive) this.hurt(reading.damage, 'ЗАТОПЛЕНИЕ');
  }

  isOutOfWorld(): boolean {
    const { ctx, grid } = this.cave;
    const { x, y, z } = ctx.player.pos;
    return y < LOWEST || Math.abs(x) > grid.half - EDGE || Math.abs(z) > grid.halfZ - EDGE;
  }

  private hurt(amount: number, reason: string): void {
    this.cave.ctx.damage(amount, reason, { source: 'environment' });
  }
}
