import { Vector3 } from 'three';
import { type PlanetTerrain, surfaceFrame } from '../../../planet-trajectory';
import { poreDirections } from './waves';

export type EcologyLayout = ReturnType<typeof buildEcologyLayout>;
/** A wave's description, with what its hub needs. */
export type Shore = EcologyLayout['waves'][number];

/** rad from the north pole towards +z, m of arc, and rad from a shore's middle to its pores. */
const COMPACT = { north: 0.9, activationRadius: 32, spread: 0.1 };
const DETAILED = { north: 0.12, activationRadius: 85, spread: 0.025 };
const SOUTH = Math.PI + 0.12;

export function buildEcologyLayout(terrain: Pick<PlanetTerrain, 'compact' | 'surfacePoint'>) {
  const { north, activationRadius, spread } = terrain.compact ? COMPACT : DETAILED;
  const shore = (id: string, name: string, angle: number) => {
    const normal = new Vector3(0, Math.cos(angle), Math.sin(angle));
    const frame = surfaceFrame(normal, new Vector3(0, -Math.sin(angle), Math.cos(angle)));
    const pores = poreDirections(frame, spread).map((normal, index) => ({ id: `${id}-${index}`, normal }));
    const dnaNormal = normal
      .clone()
      .addScaledVector(frame.right, -0.05)
      .addScaledVector(frame.forward, -0.035)
      .normalize();
    return {
      id,
      name,
      normal,
      position: terrain.surfacePoint(normal),
      activationRadius,
      pores,
      dnaNormal,
      macro: true,
    };
  };
  const waves = [shore('north', 'ЛЕВЫЙ БЕРЕГ', north), shore('south', 'ОБРАТНЫЙ БЕРЕГ', SOUTH)];
  return { waves, pores: waves.flatMap(({ pores }) => pores) };
}
