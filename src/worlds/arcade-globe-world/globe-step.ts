import { StepStages } from '../../engine/library';
import { updateModuleSmoke } from '../world-combat-feedback';
import type { Globe } from './build-globe';

/** One fixed step of the globe. Rounds fly, strike and explode inside "physics". */
export function globeStep(globe: Globe): StepStages {
  const { ctx, player, status, protection, driver, cameras, content, weapons, combatRuntime, laser } = globe;
  const { wreck, activities, replay, hud, hitWorld } = globe;
  const isAtControls = (): boolean => player.alive && !cameras.atlas.active;
  const isCarried = (): boolean => combatRuntime.airlift?.active === true;
  return new StepStages({
    timers(dt) {
      status.clock += dt;
      status.ticks++;
      cameras.director.calm(dt);
      protection.step(dt, player.pos);
    },
    controls: () => driver.readControls(isAtControls() && !isCarried()),
    ground: (dt) => driver.feelGround(dt, content.surfaceAt(player.pos), isCarried()),
    content: (dt) => content.update(dt),
    physics: (dt) => driver.stepPhysics(dt),
    actors: (dt) => content.postStep(dt),
    tank: (dt) => driver.follow(dt),
    rounds: (dt) => weapons.update(dt),
    combat: (dt) => combatRuntime.update(dt),
    activities: (dt) => activities.update(dt),
    smoke(dt) {
      wreck.smoulder();
      updateModuleSmoke(hitWorld, dt);
    },
    laser(dt) {
      laser.setHeld(ctx.laserHeld() && isAtControls());
      laser.update(dt);
    },
    'followed shells': () => cameras.forgetEndedShots(),
    replay: (dt) => replay.capture(dt),
    hud: () => hud.report(),
  });
}
