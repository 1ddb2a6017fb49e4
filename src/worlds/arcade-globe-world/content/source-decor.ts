import { Euler, Vector3 } from 'three';
import type { CapturedDecor } from '../../../engine/contracts/original-world';
import { DestructibleStructure, siteContext } from '../../../engine/library';
import type { Triple } from '../../../math/vectors';
import type { UnsupportedSource } from '../source-actors/adopt-source-actor';
import type { ContentContext } from './content-context';
import type { FixedBlocks } from './fixed-blocks';

type BoxRow = readonly [x: number, y: number, z: number, ...size: Triple, yaw: number, colour: number];

const FENCE_HP = 28;
const MIDDLE = new Vector3();

/** Fences break; footings and aprons join the stonework. The track is laid anew. Answers what could not be built. */
export function addSourceDecor(ctx: ContentContext, stonework: FixedBlocks): UnsupportedSource[] {
  const unsupported: UnsupportedSource[] = [];
  for (const { sourceId, kind, boxes, solidBoxes } of ctx.surface.originalWorld.decor) {
    if (kind === 'rail') continue;
    const rows = (boxes ?? []) as readonly BoxRow[];
    if (rows.length === 0) {
      unsupported.push({ sourceId, kind: 'decor', reason: 'Missing captured physical builder boxes' });
    } else if (kind === 'footing' || kind === 'apron') layStone(ctx, rows, solidBoxes, stonework);
    else Object.assign(buildFence(ctx, rows), { sourceId });
  }
  return unsupported;
}

function layStone(
  { surface, physics }: ContentContext,
  rows: readonly BoxRow[],
  solid: CapturedDecor['solidBoxes'],
  stonework: FixedBlocks,
): void {
  for (const [index, [x, y, z, width, height, depth, yaw, colour]] of rows.entries()) {
    const frame = surface.chart.frame(x, z, y, yaw);
    // On high ground the map is stretched, and slabs of their old size would no longer meet.
    const stretch = Math.max(1, 1 + y / surface.radius);
    const size: Triple = [width * stretch, height, depth * stretch];
    stonework.add(frame, size, colour);
    if (!solid.includes(index)) continue;
    physics.block(physics.compound(frame.position, frame.quaternion), new Vector3(...size), MIDDLE);
  }
}

function buildFence(ctx: ContentContext, rows: readonly BoxRow[]): DestructibleStructure {
  const { chart } = ctx.surface;
  const [firstX, firstY, firstZ] = rows[0]!;
  const site = siteContext(ctx, chart.frame(firstX, firstZ, firstY));
  const intoSite = site.pose.quaternion.clone().invert();
  const fence = new DestructibleStructure(site, { x: 0, y: 0, z: 0, kind: 'source-fence', name: 'ОГРАДА', reward: 0 });
  for (const [x, y, z, width, height, depth, yaw, colour] of rows) {
    const { position, quaternion } = chart.frame(x, z, y, yaw);
    const turn = new Euler().setFromQuaternion(quaternion.premultiply(intoSite));
    const rotation: Triple = [turn.x, turn.y, turn.z];
    fence.part(colour, [width, height, depth], site.toLocal(position).toArray(), {
      rotation,
      hp: FENCE_HP,
      tag: 'fence',
    });
  }
  return fence.batch();
}
