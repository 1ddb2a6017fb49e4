/*
 * Keeps the floor's picture on a small canvas and stretches it over the minimap. Changes to the
 * floor merely widen one stale range; the next `draw` repaints that and clears it, so several
 * changes between draws cost one painting.
 */
import { allNodes, type CaveFloor, forEachNode, type NodeRange } from '../floor/cave-floor';
import { isInSea } from '../floor/ground-kinds';
import { LOWEST_DRY_GROUND } from '../layout/floor-profile';
import type { MakeCanvas } from '../view/signs';

const SEA = [45, 102, 118] as const;
const LAVA = [200, 73, 26] as const;
/** At height 0; one step lighter for each metre. */
const ROCK = [53, 68, 73] as const;

/** The minimap's background, a pixel for each node of the floor. Only what has changed is painted again. */
export class RadarGround {
  private readonly canvas: HTMLCanvasElement | undefined;
  private stale: NodeRange | undefined;

  constructor(
    makeCanvas: MakeCanvas,
    private readonly floor: CaveFloor,
  ) {
    const { grid } = floor;
    this.canvas = makeCanvas(grid.segments + 1, grid.depthSegments + 1);
    this.stale = allNodes(grid);
    floor.watch((range) => {
      // With nothing stale, the new range stands in for the old. Otherwise the two merge into one
      // rectangle: columns 10 to 12 and 40 to 42 become 10 to 42.
      const { i0, i1, j0, j1 } = this.stale ?? range;
      this.stale = {
        i0: Math.min(i0, range.i0),
        i1: Math.max(i1, range.i1),
        j0: Math.min(j0, range.j0),
        j1: Math.max(j1, range.j1),
      };
    });
  }

  draw(context: CanvasRenderingContext2D, size: number): void {
    const { canvas, stale } = this;
    if (!canvas) return;
    if (stale) this.paint(canvas, stale);
    this.stale = undefined;
    context.drawImage(canvas, 0, 0, size, size);
  }

  private paint(canvas: HTMLCanvasElement, range: NodeRange): void {
    const pen = canvas.getContext('2d');
    if (!pen) return;
    const { grid, heights } = this.floor;
    // Ranges include both ends, hence the + 1.
    const image = pen.createImageData(range.i1 - range.i0 + 1, range.j1 - range.j0 + 1);
    let at = 0;
    forEachNode(grid, range, (node, x, z) => {
      const height = heights[node]!;
      const isDry = height >= LOWEST_DRY_GROUND;
      // Height shifts the rock's colour: at -20 it is 33, 48, 53. The image data clamps values to
      // 0 to 255.
      for (const channel of isDry ? ROCK : isInSea(x, z) ? SEA : LAVA)
        image.data[at++] = channel + (isDry ? height : 0);
      image.data[at++] = 255;
    });
    pen.putImageData(image, range.i0, range.j0);
  }
}
