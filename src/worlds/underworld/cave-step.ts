import { StepStages } from '../../engine/library';
import { updateModuleSmoke } from '../world-combat-feedback';
import type { Cave } from './build-underworld';

/** One fixed step of the underworld. */
export function caveStages(cave: Cave, recover: () => void): StepStages {
  const { ctx, time, life, physics, driver, tank, effects, domino, fragments, structures } = cave;
  const { fires, rounds, laser, crusher, foundry, extraction, quench, industry, checkpoints, working, hud } = cave;
  const { player } = ctx;
  return new StepStages({
    clock(dt) {
      time.clock += dt;
      time.ticks++;
      extraction.turnRotors(dt);
    },
    streaming: () => rounds.streamBodies(),
    tank(dt) {
      if (!extraction.flight) {
        tank.drive(dt);
        if (tank.isOutOfWorld()) recover();
        return undefined;
      }
      extraction.updateFlight(extraction.flight, dt);
      // The player is in another world by now.
      return extraction.returned ? 'stop' : physics.step(dt);
    },
    creatures: (dt) => life.updateCreatures(dt, time.ticks, player.pos),
    moduleSmoke: (dt) => updateModuleSmoke(cave.feedback, dt),
    laser(dt) {
      laser.setHeld(ctx.laserHeld() && !extraction.flight);
      laser.update(dt);
    },
    crushing(dt) {
      if (!extraction.flight) crusher.crushCreatures(dt);
    },
    rounds: (dt) => rounds.update(dt),
    foundry(dt) {
      foundry.updateMechanisms();
      foundry.updateIndustry(dt);
    },
    mine(dt) {
      industry.update(dt);
      working.update(dt);
      checkpoints.update(dt);
    },
    scenery: (dt) => life.updateScenery(dt),
    fires: (dt) => fires.update(dt),
    hookUp: () => ctx.keys().KeyE && extraction.extract(),
    tankModel(dt) {
      if (!extraction.flight) effects.leavePrints(dt);
      driver.update(dt);
      player.t.syncTracks();
    },
    structures(dt) {
      for (const structure of structures) structure.update(dt);
    },
    chains: (dt) => domino.update(dt),
    debris: (dt) => fragments.update(dt),
    effects: (dt) => effects.update(dt, fires.list),
    cooling: (dt) => quench.update(dt),
    hud: () => hud.update(),
  });
}
