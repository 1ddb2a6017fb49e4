import { Vector3 } from 'three';
import { UP } from '../../math/axes';
import { toTriple } from '../../math/vectors';
import { beltClearances } from '../heightfield-kit';
import type { CellWorldParts } from './build-cell-world';
import { GRID } from './layout';

/** The whole world as plain data, for inspection. */
export function worldState(parts: CellWorldParts) {
  const { progress, shellEntity, rounds, physics } = parts;
  const { clock, ticks, membrane } = progress;
  const { tank } = parts.driver;
  const { player } = parts.ctx;
  return {
    ...parts.mission.missionState(),
    playerAlive: player.alive,
    hp: player.hp,
    returnedToFold: progress.completed,
    position: toTriple(player.pos),
    clock,
    time: clock,
    ticks,
    laser: parts.laser.state(),
    shotCamera: rounds.camera.state(),
    grid: { ...GRID },
    layout: structuredClone(parts.layout),
    membrane: {
      required: membrane.required,
      breaches: membrane.required - progress.membraneRemaining(),
      segments: membrane.segments.map((one) => ({ ...one, aimPoint: toTriple(shellEntity.segmentPoint(one)) })),
    },
    enemies: parts.enemies.state(),
    shots: rounds.shots.length,
    shotEvents: parts.shotEvents.state(),
    events: parts.events.state(),
    effects: parts.effects.state(),
    fragments: parts.fragments.state(),
    tankVelocity: toTriple(tank.velocity),
    up: new Vector3().copy(UP).applyQuaternion(tank.quaternion).y,
    bodies: physics.world.bodies.length,
    foldHold: parts.fold.foldHold,
    view: parts.view.state(),
    drawScene: parts.scene.name,
  };
}

/** How everything stands on the ground. */
export function supportState({ ctx, height, enemies, rounds }: CellWorldParts) {
  return {
    enemies: enemies.state({ support: true }).entities,
    belts: beltClearances(ctx.player.t, height),
    ...rounds.report(),
  };
}
