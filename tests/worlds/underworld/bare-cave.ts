import { Scene, Vector3 } from 'three';
import { mergeWorldSize } from '../../../src/catalogues/maps';
import { tankSpec } from '../../../src/catalogues/tank-spec';
import { TerrainPhysics } from '../../../src/engine/combat/tank/terrain-physics';
import type { StructureContext } from '../../../src/engine/contracts/structure-context';
import { angleDifference, clamp } from '../../../src/math/scalars';
import type { Point3, PointXZ } from '../../../src/math/vectors';
import { Fragments } from '../../../src/worlds/heightfield-kit';
import { CaveIndustry } from '../../../src/worlds/underworld/industry/cave-industry';
import { generateUnderworldLayout } from '../../../src/worlds/underworld/layout/underworld-layout';
import type { CrowdMember } from '../../../src/worlds/underworld/movement/walker';
import { CaveExpanse } from '../../../src/worlds/underworld/rock/cave-expanse';
import { CaveCheckpoints } from '../../../src/worlds/underworld/working/cave-checkpoints';
import { CaveWorking } from '../../../src/worlds/underworld/working/cave-working';
import { sampleHeightGrid } from '../../../src/worlds/underworld-terrain';

const STEP = 1 / 60;

/** Floor, rock and a tank on the real physics: what the cave's pieces stand on, without the rest of the world. */
export function bareCave(seed = 7) {
  const layout = generateUnderworldLayout(seed, mergeWorldSize());
  const { grid } = layout;
  const { segments, depthSegments, half, halfZ, cell } = grid;
  const nodeAt = (node: number) => ({
    x: (node % (segments + 1)) * cell - half,
    z: Math.floor(node / (segments + 1)) * cell - halfZ,
  });
  const heights = Float32Array.from({ length: (segments + 1) * (depthSegments + 1) }, (_, node) => {
    const { x, z } = nodeAt(node);
    return layout.height(x, z);
  });
  const height = (x: number, z: number) => sampleHeightGrid(heights, x, z, grid);
  const physics = new TerrainPhysics(heights, segments, half, cell, depthSegments, halfZ);
  const tank = physics.createTank({ x: 0, y: 0, z: -108 }, tankSpec('worker'));
  const expanse = new CaveExpanse({ layout, physics, height });
  const scene = new Scene();
  const fragments = new Fragments({
    scene,
    physics,
    ground: (x, z, y = 0) => expanse.support(x, z, y + 2),
    touch: true,
  });
  const player = { pos: new Vector3(0, 0, -108), alive: true, sp: 0, hp: 40, hpMax: 100 };
  const messages: string[] = [];
  const rewards: number[] = [];
  const structureContext: StructureContext = {
    scene,
    physics,
    height,
    register: () => {},
    detach: fragments.detach,
    reward: (points) => rewards.push(points),
    message: (text) => messages.push(text),
    explode: () => false,
  };
  let time = 0;

  const heading = () => 2 * Math.atan2(tank.quaternion.y, tank.quaternion.w);
  const step = (throttle = 0, steer = 0) => {
    time += STEP;
    physics.regions.update([tank.position]);
    physics.drive(throttle, steer, false, undefined, STEP);
    physics.groundAssist((x, z) => expanse.support(x, z, player.pos.y + 4), throttle);
    physics.step(STEP);
    fragments.update(STEP);
    player.pos.copy(tank.position).y -= 1.8;
    player.sp = Math.hypot(tank.velocity.x, tank.velocity.z);
  };
  return {
    ...{ layout, height, physics, tank, expanse, scene, fragments, player, messages, rewards, structureContext, step },
    clock: () => time,
    setDown({ x, y, z }: Point3, yaw = 0) {
      tank.position.set(x, y + 2.1, z);
      tank.quaternion.setFromEuler(0, yaw, 0);
      tank.velocity.setZero();
      tank.angularVelocity.setZero();
      tank.aabbNeedsUpdate = true;
      tank.wakeUp();
      player.pos.set(x, y, z);
      physics.regions.enable([tank.position], { radius: 125 });
    },
    /** False when the tank is not there in time. */
    driveTo({ x, z }: PointXZ, seconds = 20) {
      for (let left = seconds; left > 0; left -= STEP) {
        const [dx, dz] = [x - tank.position.x, z - tank.position.z];
        if (Math.hypot(dx, dz) < 5) return true;
        const turn = angleDifference(Math.atan2(dx, dz), heading());
        step(Math.abs(turn) > 0.3 || player.sp > 0.6 * Math.hypot(dx, dz) ? 0 : 1, clamp(3 * turn, -1, 1));
      }
      return false;
    },
    /** A flat-bottomed pit in the floor grid. */
    dig(centre: PointXZ, radius: number, depth: number) {
      heights.forEach((_, node) => {
        const { x, z } = nodeAt(node);
        if (Math.hypot(x - centre.x, z - centre.z) < radius) heights[node]! -= depth;
      });
      physics.terrainChanged(heights, 0, segments, 0, depthSegments);
    },
  };
}

/** The bare cave with the mine's gear in it. */
export function workedCave() {
  const cave = bareCave();
  const craters: Vector3[] = [];
  const creatures: CrowdMember[] = [];
  const heard = { blows: 0 };
  const host = {
    ...cave,
    seed: cave.layout.seed,
    creatures,
    debris: cave.fragments.items,
    makeCanvas: () => undefined,
    crater: (point: Vector3) => craters.push(point),
    toolEffect: () => {},
    boom: () => void heard.blows++,
    isFlying: () => false,
    message: cave.structureContext.message,
  };
  const industry = new CaveIndustry(host);
  const checkpoints = new CaveCheckpoints(host);
  const working = new CaveWorking({ ...host, industry, checkpoints });
  return {
    ...{ ...host, craters, heard, industry, checkpoints, working },
    wait(seconds: number) {
      for (let left = seconds; left > 0; left -= STEP) {
        cave.step();
        for (const piece of [industry, working, checkpoints]) piece.update(STEP);
      }
    },
  };
}
