import { Vector3 } from 'three';
import { lerp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { cellRandom, cellSeedHash } from '../seeds';
import { FLORA_VARIANTS } from './prototypes';

/** Where one growth stands. */
export interface MembraneArtFrame {
  id?: string;
  position: Vector3;
  /** Unit. */
  normal: Vector3;
  variant: number;
  scale: number;
  /** rad about its own stem. */
  yaw: number;
  seed: number;
}

/** A frame of the placement pass, which also knows its place on the sampled rectangle. */
interface SampledArtFrame extends MembraneArtFrame {
  u: number;
  v: number;
  /** Of its footprint, m. */
  radius: number;
}

export interface ArtSampling {
  sample(u: number, v: number): { position?: Point3; normal?: Point3; densityWeight?: number };
  bounds: { minU: number; maxU: number; minV: number; maxV: number };
  count: number;
  seed: number;
  /** True keeps the frame off a road or a site. */
  isDriveway?(u: number, v: number, frame: SampledArtFrame): boolean;
}

/** Placement is repeatable, so a set of destroyed ids outlives a rebuild. */
export function membraneArtId({ id, variant, seed, position }: Readonly<MembraneArtFrame>): string {
  return id ?? `membrane-${variant}-${seed}-${[position.x, position.y, position.z].map((n) => n.toFixed(3)).join(':')}`;
}

/** A jittered grid. Each candidate draws its six numbers whatever its fate, so none depends on another's. */
export function sampleMembraneArtFrames({ sample, bounds, count, seed, isDriveway }: ArtSampling): {
  frames: SampledArtFrame[];
  excluded: number;
} {
  const { minU, maxU, minV, maxV } = bounds;
  const columns = Math.ceil(Math.sqrt((count * (maxU - minU)) / (maxV - minV)));
  const rows = Math.ceil(count / columns);
  const random = cellRandom(seed);
  const within = (cell: number) => cell + 0.12 + 0.76 * random();
  const frames: SampledArtFrame[] = [];
  let excluded = 0;
  for (let candidate = 0; candidate < count; candidate++) {
    const u = lerp(minU, maxU, within(candidate % columns) / columns);
    const v = lerp(minV, maxV, within(Math.floor(candidate / columns)) / rows);
    const variant = Math.floor(FLORA_VARIANTS.length * random());
    const scale = 0.52 + 1.8 * random() ** 1.5;
    const yaw = 2 * Math.PI * random();
    const chance = random();

    const ground = sample(u, v);
    if (!ground.position || !ground.normal) throw new Error('Membrane art requires position and normal');
    const position = new Vector3().copy(ground.position);
    const normal = new Vector3().copy(ground.normal).normalize();
    const isSound = [...position, ...normal].every(Number.isFinite) && normal.lengthSq() >= 0.99;
    if (!isSound) throw new Error('Invalid membrane art surface frame');

    if (chance > (ground.densityWeight ?? 1)) continue;
    const radius = FLORA_VARIANTS[variant]!.footprint * scale;
    const frame = { u, v, position, normal, variant, scale, radius, yaw, seed: cellSeedHash(seed, candidate, variant) };
    if (isDriveway?.(u, v, frame)) excluded++;
    else frames.push(frame);
  }
  return { frames, excluded };
}
