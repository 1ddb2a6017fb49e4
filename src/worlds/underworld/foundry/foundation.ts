import type { Body } from 'cannon-es';
import { type Mesh, Quaternion } from 'three';
import { type DestructibleStructure, STRUCTURE_GEOMETRIES } from '../../../engine/library';
import { addCaveMesh } from '../view/cave-material';
import { Paints } from './paints';

/** How deep everything is founded here, so that a crater doesn't leave it in the air; m. */
export const FOUNDATION_DEPTH = 8;

/**
 * The block under a furnace or machine, right below the floor: in a crater it stops a tank. It goes with what stands on it,
 * as the tank would hang on a bare one.
 */
export class Foundation {
  private readonly block: Mesh;
  private readonly body: Body;

  constructor(
    private readonly structure: DestructibleStructure,
    width: number,
    depth: number,
  ) {
    const { ctx, pos } = structure;
    const place = { x: pos.x, y: -FOUNDATION_DEPTH / 2 - 0.1, z: pos.z };
    const size = { x: width, y: FOUNDATION_DEPTH, z: depth };
    this.block = addCaveMesh(
      ctx.scene,
      STRUCTURE_GEOMETRIES.box,
      Paints.concrete,
      [width, FOUNDATION_DEPTH, depth],
      [place.x, place.y, place.z],
    );
    this.body = ctx.physics.compound(place, new Quaternion());
    ctx.physics.block(this.body, size, { x: 0, y: 0, z: 0 });
    // What stands on it is hurt by every blast as if it weren't there.
    this.body.blastTransmission = 1;
  }

  update(): void {
    const { structure, block, body } = this;
    if (structure.alive || !block.parent) return;
    block.removeFromParent();
    structure.ctx.physics.remove(body);
  }
}
