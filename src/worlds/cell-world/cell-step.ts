import { drySoil, STANDSTILL, StepStages } from '../../engine/library';
import { clamp } from '../../math/scalars';
import { updateModuleSmoke } from '../world-combat-feedback';
import type { CellWorldParts } from './build-cell-world';

/** The same everywhere on the membrane. */
export const SOIL = { kind: 'dry', ...drySoil('МЕМБРАНА') } as const;

/** How the aim steadies, per second, while the tank is slower than `speed` m/s, and how it loosens above. */
const SETTLE = { speed: 1, gain: 0.9, loss: 1.5 };

/** One fixed step of the cell world. */
export function cellStages(parts: CellWorldParts): StepStages {
  const { ctx, progress, height, physics, driver, rounds, laser, effects, fold } = parts;
  const { player } = ctx;
  const held = { throttle: 0, steer: 0, brake: true };

  function command() {
    if (progress.ownDna <= 0) return STANDSTILL;
    const hands = ctx.drive();
    held.steer = hands.steer;
    return progress.captured ? held : hands;
  }

  return new StepStages({
    clock(dt) {
      progress.clock += dt;
      progress.ticks++;
      rounds.streamBodies();
      driver.countDown(dt);
    },
    drive(dt) {
      // A wreck, too, would roll on with its last forces.
      if (player.alive) driver.drive(command(), SOIL, height, dt);
      else physics.drive(0, 0, true, SOIL, dt);
    },
    physics(dt) {
      physics.step(dt);
      driver.syncTank();
      fold.keepOnMembrane();
    },
    moduleSmoke: (dt) => updateModuleSmoke(parts.feedback, dt),
    laser(dt) {
      laser.setHeld(ctx.laserHeld());
      laser.update(dt);
    },
    scenery: () => parts.view.update(),
    enemies(dt) {
      parts.enemies.update(dt);
      progress.captured = progress.captor() !== undefined;
    },
    rounds: (dt) => rounds.update(dt),
    fires: (dt) => parts.fires.update(dt),
    debris: (dt) => parts.fragments.update(dt),
    effects(dt) {
      effects.quality = ctx.quality();
      effects.update(dt);
      parts.flashes.update(dt);
      parts.droplets.update(dt);
    },
    fold(dt) {
      fold.update(dt);
      // The tank and the HUD are the next world's now.
      return fold.readExitKey() ? 'stop' : undefined;
    },
    tankModel(dt) {
      player.settle = clamp(
        player.settle + dt * (Math.abs(player.sp) > SETTLE.speed ? -SETTLE.loss : SETTLE.gain),
        0,
        1,
      );
      driver.poseModel(dt);
    },
    hud: () => parts.hud.update(),
  });
}
