/*
 * Puts up the closed airport's control building part by part. The ids that earlier parts return
 * are named as supports of later ones, so the foundation has to come first, then the columns, then
 * what they carry; trimming precedes batching.
 */
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import { trimAirport } from './landmark-trim';

/** The control building: everything above the ground rests on four columns. */
export function buildAirport(ctx: StructureContext, site: FlatPose): DestructibleStructure {
  const { x, y, z, yaw } = site;
  const options = { x, y, z, yaw, kind: 'airport', name: 'АЭРОПОРТ ЗАКРЫТ', reward: 700 } as const;
  const airport = new DestructibleStructure(ctx, options);
  const foundation = airport.part(0x6a7775, [22, 0.6, 16], [0, -0.3, 0], { tag: 'foundation', hp: 140 });
  const supports = [-9, 9].flatMap((columnX) =>
    [-6, 6].map((columnZ) =>
      airport.part(0xb9c4b3, [0.6, 12, 0.6], [columnX, 6, columnZ], { tag: 'support', hp: 65, supports: [foundation] }),
    ),
  );
  airport.part(0x83bbbf, [20, 3, 12], [0, 10, 0], { tag: 'control', hp: 65, supports });
  airport.part(0x426b75, [22, 0.5, 16], [0, 12, 0], { tag: 'roof', hp: 55, supports });
  for (const side of [-9, 9]) airport.part(0xdcc796, [1, 8, 12], [side, 4, 0], { tag: 'wall', hp: 45, supports });
  // Its foot is at 12, within the roof, yet it names the columns as its supports, not the roof.
  airport.part(0xebbd4c, [0.4, 7, 0.4], [0, 15.5, 0], { tag: 'antenna', hp: 28, supports });
  trimAirport(airport);
  return airport.batch();
}
