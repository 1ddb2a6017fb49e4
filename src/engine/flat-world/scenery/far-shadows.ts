import { Box2, type Box3, Matrix4, type Mesh, Vector3 } from 'three';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import type { ShadeMap } from '../ground/drawing/shade-map';
import type { DrawnTree } from './drawn-tree';

type Standing = DrawnTree | DestructibleStructure;

interface Caster {
  readonly thing: Standing;
  /** Where it stood at first. */
  readonly place: Vector3;
  /** How many parts it had when its shade was drawn. */
  parts: number;
  /** The texels of its shade. */
  readonly texels: Box2;
}

/** A blast that fells a whole wood is drawn over several looks. */
const AT_A_TIME = 6;

const frame = new Matrix4();
const size = new Vector3();
const centre = new Vector3();
const cleared = new Box2();

/**
 * Keeps the shade of trees and buildings in the shade map. The sun's own shadows end a hundred metres from the tank, and
 * whatever stands beyond would look pasted on the land.
 */
export class FarShadows {
  private readonly casters: Caster[];
  private isDrawn = false;

  constructor(
    private readonly map: Pick<ShadeMap, 'cast' | 'clear'>,
    things: readonly Standing[],
  ) {
    this.casters = things.map((thing) => ({ thing, place: thing.g.position.clone(), parts: 0, texels: new Box2() }));
  }

  /** The first look draws all. From then on whatever has fallen or lost parts takes its shade with it. */
  update(): void {
    if (!this.isDrawn) {
      this.isDrawn = true;
      for (const caster of this.casters) this.drawAnew(caster);
      return;
    }
    let left = AT_A_TIME;
    for (const caster of this.casters) {
      if (partsOf(caster) === caster.parts) continue;
      cleared.copy(caster.texels);
      this.map.clear(cleared);
      this.drawAnew(caster);
      for (const other of this.casters) if (other !== caster && other.texels.intersectsBox(cleared)) this.draw(other);
      if (--left === 0) return;
    }
  }

  private drawAnew(caster: Caster): void {
    caster.parts = partsOf(caster);
    caster.texels.makeEmpty();
    this.draw(caster);
  }

  private draw(caster: Caster): void {
    const { thing, texels } = caster;
    if (partsOf(caster) === 0) return;
    if ('renderParts' in thing) for (const mesh of thing.renderParts) this.map.cast(boundsOf(mesh), true, texels);
    else for (const { m } of thing.parts.values()) this.map.cast(boundsOf(m), false, texels);
  }
}

/** Nothing, once it is gone or on its way. */
function partsOf({ thing: { alive, parts, body, g }, place }: Caster): number {
  return alive && body?.mass === 0 && g.position.equals(place) ? parts.size : 0;
}

/** The frame in which a mesh fills the cube of side 1. */
function boundsOf({ geometry, matrixWorld }: Mesh): Matrix4 {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  const box = geometry.boundingBox as Box3;
  box.getSize(size);
  return frame.makeScale(size.x, size.y, size.z).setPosition(box.getCenter(centre)).premultiply(matrixWorld);
}
