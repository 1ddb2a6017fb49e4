import { Vector3 } from 'three';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import { createWorldLaser, DestructibleStructure, TankWreck } from '../../../engine/library';
import { EventRing, fieldFires, heightfieldGun, Rounds } from '../../heightfield-kit';
import type { HitWorld } from '../../world-combat-feedback';
import type { CaveGround } from '../cave-ground';
import { burnAround, MOST_FIRES } from './cave-fires';
import { caveRoundRules, MOST_IN_FLIGHT } from './cave-rounds';
import { CaveTargets } from './cave-targets';
import { Crusher } from './crusher';
import { createExplode } from './explosions';

const KEPT_EVENTS = 32;
/** For so long creatures hear a shot, s. */
const ECHO = 3;

/** Everything that shoots, explodes and burns in the cave, and the context through which structures join in. */
export function buildCaveBattle(cave: CaveGround) {
  const { ctx, grid, time, life, scene, height, physics, effects, fragments } = cave;
  const { player } = ctx;
  const { combatFx } = effects;
  const structures: DestructibleStructure[] = [];
  const targets = new CaveTargets(cave, structures);
  const explode = createExplode(cave, structures);
  const structureContext: StructureContext = {
    scene,
    physics,
    height,
    forms: ctx.supplies.forms,
    reward: ctx.reward,
    message: ctx.message,
    detach: fragments.detach,
    register(entity) {
      if (entity instanceof DestructibleStructure) structures.push(entity);
    },
    explode(point, radius, damage) {
      explode(new Vector3().copy(point), radius, damage);
      return true;
    },
  };

  const burn = (fire: Vector3) => burnAround(fire, ctx, life.creatures, structures);
  const fires = fieldFires({ time, effects: combatFx, most: MOST_FIRES, burn });
  const shotEvents = new EventRing(time, KEPT_EVENTS);
  const rounds = new Rounds(
    { ...cave, effects: combatFx, fires, explode, contact: targets.contact, event: shotEvents.add },
    caveRoundRules(grid),
  );
  /** Where the player's last shot is heard, and until what time of the clock. */
  const noise = { position: new Vector3(), until: 0 };
  const gun = heightfieldGun({
    ctx,
    physics,
    rounds,
    effects: combatFx,
    mostInFlight: MOST_IN_FLIGHT,
    onFired(launch) {
      noise.position.copy(launch.origin);
      noise.until = time.clock + ECHO;
      effects.muzzle(launch);
    },
  });
  const laser = createWorldLaser({
    ctx,
    scene,
    player,
    height,
    targets: targets.all,
    explode,
    shotCamera: rounds.camera,
    event: shotEvents.add,
  });
  const wreck = new TankWreck({ ctx, laser, physics, detach: fragments.detach });
  const crusher = new Crusher(player, life.creatures);
  /** How hits on the tank are shown. */
  const feedback: HitWorld = { player, scene, combatFx, explode };
  return {
    ...cave,
    feedback,
    structures,
    structureContext,
    targets,
    explode,
    fires,
    shotEvents,
    rounds,
    noise,
    gun,
    laser,
    wreck,
    crusher,
  };
}

/** The cavern with all of that in it. */
export type ArmedCave = ReturnType<typeof buildCaveBattle>;
