import { Box3, Mesh, type MeshLambertMaterial, Vector3 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { ShownBlocks } from '../../../engine/library';
import { DRAW_ORDER } from '../../../models/kit/draw-order';
import type { GroundGeometry } from '../ground/ground-geometry';

/** A ball round a block of the ground, and the block's greatest distance from the planet's centre; m. */
interface BlockBounds {
  readonly middle: Vector3;
  readonly reach: number;
  readonly top: number;
}

/** Every fifth vertex finds the bounds to within a square, for which the horizon has room to spare. */
const STRIDE = 5;

/** Whether anything within `reach` of a point can be seen; `top` is its greatest distance from the planet's centre. */
export type Sight = (point: Vector3, reach: number, top: number) => boolean;

/** The ground's mesh, of which only the blocks in sight are drawn. */
export class DrawnGround {
  readonly mesh: Mesh<GroundGeometry, MeshLambertMaterial>;
  private readonly blocks: ShownBlocks;
  private bounds: BlockBounds[] = [];

  constructor(
    geometry: GroundGeometry,
    material: MeshLambertMaterial,
    private readonly centre: Vector3,
    private readonly isInSight: Sight,
  ) {
    this.mesh = new Mesh(geometry, material);
    this.mesh.name = 'arcade-globe-authoritative-terrain';
    this.mesh.receiveShadow = true;
    this.mesh.renderOrder = DRAW_ORDER.ground;
    this.blocks = new ShownBlocks(geometry, geometry.blockSizes);
    this.measure();
  }

  /** Again whenever the ground has risen; what is dug only hides better. */
  measure(): void {
    const { starts } = this.blocks;
    const positions = this.mesh.geometry.getAttribute('position');
    const vertex = new Vector3();
    this.bounds = starts.slice(1).map((end, block) => {
      const box = new Box3();
      let top = 0;
      for (let index = starts[block]!; index < end; index += STRIDE) {
        box.expandByPoint(vertex.fromBufferAttribute(positions, index));
        top = Math.max(top, vertex.distanceToSquared(this.centre));
      }
      return { middle: box.getCenter(new Vector3()), reach: box.getSize(vertex).length() / 2, top: Math.sqrt(top) };
    });
  }

  /** Once it is known where the camera is. */
  update(quality: QualityLevel): void {
    this.blocks.show(this.isShown);
    const { material } = this.mesh;
    material.defines ??= {};
    const { defines } = material;
    if (quality > 0 === 'GROUND_FINE' in defines) return;
    if (quality > 0) defines.GROUND_FINE = '';
    else delete defines.GROUND_FINE;
    material.needsUpdate = true;
  }

  private readonly isShown = (block: number): boolean => {
    const { middle, reach, top } = this.bounds[block]!;
    return this.isInSight(middle, reach, top);
  };
}
