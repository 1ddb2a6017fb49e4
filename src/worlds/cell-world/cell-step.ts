import { drySoil, STANDSTILL, StepStages } from '../../engine/library';
import { updateModuleSmoke } from '../world-combat-feedback';
import type { CellWorldParts } from './build-cell-world';

/** The same everywhere on the membrane. */
export const SOIL = { kind: 'dry', ...drySoil('МЕМБРАНА') } as const;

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
    },
    drive(dt) {
      // A wreck, too, would roll on with its last forces.
      driver.tendTracks(dt, SOIL.depth);
      driver.drive(player.alive ? command() : STANDSTILL, SOIL, height, dt);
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
      driver.update(dt);
      player.t.syncTracks();
    },
    hud: () => parts.hud.update(),
  });
}
