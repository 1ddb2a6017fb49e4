import { Vec3 } from 'cannon-es';
import { Raycaster, Vector3 } from 'three';
import { toTriple } from '../../math/vectors';
import { beltClearances } from '../heightfield-kit';
import type { Cave } from './build-underworld';

/** The three heights of the floor at a place, which must agree; null where a ray finds nothing. */
export interface GroundProbeReading {
  x: number;
  z: number;
  sample: number;
  visible: number | null;
  physical: number | null;
}

/** How far above the roof and below the floor a probe's rays reach, m. */
const PROBE_MARGIN = 40;

/** The whole world as plain data, for inspection. */
export function underworldState(cave: Cave) {
  const { ctx, layout, time, life, physics, driver, effects, foundry, rounds } = cave;
  const { dock, channel, channelWidth, furnaces, wrecks, shaft, halls } = layout;
  return {
    character: cave.character.state(),
    laser: cave.laser.state(),
    shotCamera: rounds.camera.state(),
    ceilingCrystals: cave.ceilingCrystals.state(),
    guardSpawns: structuredClone(cave.guardPosts.guardSpawns),
    flora: cave.flora.state(),
    working: cave.working.state(),
    checkpoints: cave.checkpoints.state(),
    grid: cave.grid,
    expanse: cave.expanse.state(),
    industry: cave.industry.state(),
    crushHits: cave.crusher.crushHits,
    soil: { ...cave.tank.soil },
    kineticChains: cave.domino.state(),
    shotEvents: cave.shotEvents.state(),
    cooling: cave.cooling.state(),
    effects: effects.combatFx.state(),
    groundMarks: effects.groundMarks.state(),
    seed: layout.seed,
    layout: { dock, channel, channelWidth, furnaces, wrecks, shaft, halls },
    mechanisms: foundry.mechanisms.map(({ kind, active, structure, trigger }) => ({
      kind,
      active,
      position: toTriple(structure.pos),
      hp: structure.parts.get(trigger)?.hp ?? 0,
    })),
    ticks: time.ticks,
    time: time.clock,
    remaining: foundry.remaining(),
    furnaces: foundry.furnaces.map(({ parts, core, pos }) => ({
      hp: parts.get(core)?.hp ?? 0,
      position: toTriple(pos),
    })),
    creatures: life.creatures.map((creature) => creature.state()),
    flight: cave.extraction.state(),
    architecture: foundry.architecture.halls.map((hall) => hall.snapshot()),
    fragments: cave.fragments.state(),
    bodies: physics.world.bodies.length,
    shots: rounds.shots.length,
    drawScene: cave.scene.name,
    tankVelocity: toTriple(driver.tank.velocity),
    up: driver.tank.quaternion.vmult(Vec3.UNIT_Y).y,
    position: toTriple(ctx.player.pos),
  };
}

export type UnderworldState = ReturnType<typeof underworldState>;
export type SupportDiagnostics = ReturnType<typeof supportDiagnostics>;

/** How the tank stands on its ground, and what is in the air. */
export function supportDiagnostics({ ctx, ground, rounds, fires }: Cave) {
  return {
    belts: beltClearances(ctx.player.t, ground),
    fires: fires.list.length,
    ...rounds.report(),
  };
}

export function groundProbe({ layout, height, floorView, physics }: Cave, x: number, z: number): GroundProbeReading {
  const top = layout.caveHeight + PROBE_MARGIN;
  const ray = new Raycaster(new Vector3(x, top, z), new Vector3(0, -1, 0), 0, top + PROBE_MARGIN);
  const [drawn] = ray.intersectObjects(floorView.tiles.tiles.map(({ mesh }) => mesh));
  let physical: number | null = null;
  physics.world.raycastAll(new Vec3(x, top, z), new Vec3(x, -PROBE_MARGIN, z), {}, ({ body, hitPointWorld }) => {
    if (body === physics.ground) physical = hitPointWorld.y;
  });
  return { x, z, sample: height(x, z), visible: drawn?.point.y ?? null, physical };
}
