/*
 * Repaints the whole map on each call, from the background up to the tank and the own DNA's
 * figure, so later shapes cover earlier ones. Positions in metres are shifted by half the grid and
 * then scaled to pixels.
 */
import { drawMinimapPlayer } from '../../../engine/library';
import type { PointXZ } from '../../../math/vectors';
import { GRID } from '../layout';
import type { CellSite } from '../site';

/** px */
const DOT = 3;

/** The whole membrane on a square of `size` pixels, x to the right and z downwards. */
export function drawCellMinimap(
  pen: CanvasRenderingContext2D,
  size: number,
  { ctx, layout, progress, view }: Pick<CellSite, 'ctx' | 'layout' | 'progress' | 'view'>,
): void {
  // On 120 pixels this is 0.5, so x = −28 lands at (−28 + 120) · 0.5 = 46.
  const scale = size / GRID.width;
  // The radius is in pixels already: rings scale their metres first, while dots keep one size on
  // any map. It only lays the path; the caller strokes or fills it.
  const circle = ({ x, z }: PointXZ, radius: number) => {
    pen.beginPath();
    pen.arc((x + GRID.half) * scale, (z + GRID.halfZ) * scale, radius, 0, 2 * Math.PI);
  };

  pen.clearRect(0, 0, size, size);
  pen.fillStyle = '#294f44';
  pen.fillRect(0, 0, size, size);
  pen.lineWidth = 2;
  pen.strokeStyle = '#bde3a2';
  circle(layout.fold, layout.fold.radius * scale);
  pen.stroke();
  for (const { alive, kind, pos } of progress.creatures) {
    if (!alive) continue;
    pen.fillStyle = kind === 'driller' ? '#ec897c' : '#d8b668';
    circle(pos, DOT);
    pen.fill();
  }
  if (progress.enemyDna > 0) {
    pen.strokeStyle = '#6fd3e4';
    circle(layout.enemy, view.enemy.radius * scale);
    pen.stroke();
  }
  drawMinimapPlayer(pen, ctx.player, { half: GRID.half, halfZ: GRID.halfZ, size });
  pen.font = 'bold 10px Arial, sans-serif';
  pen.textAlign = 'left';
  pen.fillStyle = '#d9ecc5';
  pen.fillText(`ДНК ${Math.ceil(progress.ownDna)}%`, 7, size - 7);
}
