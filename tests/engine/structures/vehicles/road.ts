import { Vector3 } from 'three';
import type { TrafficContext } from '../../../../src/engine/contracts/structure-context';
import { CLIMATES, type ClimateId } from '../../../../src/engine/flat-world/ground/climates';
import { GameplayRandom } from '../../../../src/math/random-streams';
import { createMeshKit } from '../../../../src/models/kit/mesh-kit';
import { structureYard } from '../structure-yard';

/** Level ground with traffic; everything comes near when the player does. */
export function road({
  climate = 'temperate' as ClimateId,
  seed = 1,
  drivable = true,
  ground = (_x: number): number => 0,
} = {}) {
  const yard = structureYard();
  const random = new GameplayRandom(seed);
  const shots: { from: Vector3; to: Vector3 }[] = [];
  const fires: number[] = [];
  const peace = { on: false };
  const { scene, physics, register, detach, reward, explode } = yard.context;
  const traffic: TrafficContext = {
    ...createMeshKit().meshKit,
    scene,
    physics,
    register,
    detach,
    reward,
    explode,
    random: (from, to) => random.range(from, to),
    randomInt: (from, to) => random.int(from, to),
    ground,
    normal: (_x, _z, out = new Vector3()) => out.set(0, 1, 0),
    canDrive: () => drivable,
    climate: () => CLIMATES[climate],
    player: () => yard.player,
    hostile: () => !peace.on,
    burn: () => void fires.push(1),
    shoot: (from, to) => void shots.push({ from: from.clone(), to: to.clone() }),
  };
  yard.player.set(0, 0, 1000);
  return { ...yard, random, traffic, shots, fires, peace };
}
