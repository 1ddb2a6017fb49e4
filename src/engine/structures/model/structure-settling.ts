import { Vec3 } from 'cannon-es';
import type { DebrisItem } from '../../contracts/debris';
import type { DestructibleStructure } from './destructible-structure';
import type { LoadVerdict, RoofEdge, RoofRule, StructurePart } from './structure-part';

/** A part whose load rule failed, and what became of it. */
export interface SettleFall {
  p: StructurePart;
  edge?: RoofEdge;
  fragment?: DebrisItem;
}

const STILL = { x: 0, y: 0, z: 0 };

/** Lets everything fall that nothing holds any more, until the rest stands. */
export function settleStructure(structure: DestructibleStructure): void {
  const { parts, ctx } = structure;
  const falls: SettleFall[] = [];
  let hasChanged = true;
  while (hasChanged) {
    hasChanged = false;
    // Parts released on the way are skipped by the map itself.
    for (const part of parts.values()) {
      const verdict = part.load?.(structure, part);
      if (verdict) falls.push(bringDown(structure, part, verdict));
      else if (!part.load && lacksSupport(structure, part)) structure.loseSupport(part.id);
      else continue;
      hasChanged = true;
    }
  }
  if (falls.length) {
    hingeRoofFragments(structure, falls);
    if (falls.some(({ p }) => p.roof)) ctx.supportCollapse?.(structure);
  }
  if (parts.size === 0 && structure.alive) {
    structure.remove();
    ctx.reward(structure.reward, structure.name);
  }
}

function bringDown(structure: DestructibleStructure, part: StructurePart, { crush, edge }: LoadVerdict): SettleFall {
  for (const id of crush) structure.release(id, STILL, { cause: 'crush' });
  return { p: part, edge, fragment: structure.loseSupport(part.id) };
}

function lacksSupport({ parts }: DestructibleStructure, { supports, need = 1 }: StructurePart): boolean {
  if (!supports?.length) return false;
  let standing = 0;
  for (const id of supports) if (parts.has(id) && ++standing >= need) return false;
  return true;
}

/** A slope that still lies on one edge swings down over it before it falls free. */
export function hingeRoofFragments(structure: DestructibleStructure, falls: readonly SettleFall[]): void {
  const { links } = structure.ctx.physics;
  if (!links) return;
  for (const { p, edge, fragment } of falls) {
    if (!p.roof || !fragment?.body || !edge?.a || !edge.b || !edge.ends) continue;
    const [endA, endB] = edge.ends;
    const stands = (id: number) => structure.parts.has(id);
    const isHeld = () => structure.alive && endA.some(stands) && endB.some(stands);
    const { roof } = p;
    fragment.link = links.hinge(
      fragment.body,
      structure.body,
      underside(roof, edge.a),
      underside(roof, edge.b),
      isHeld,
    );
  }
}

function underside({ wallTop, halfWidth, side, tan }: RoofRule, [x, z]: readonly [number, number]): Vec3 {
  return new Vec3(x, wallTop + (halfWidth - side * x) * tan, z);
}
