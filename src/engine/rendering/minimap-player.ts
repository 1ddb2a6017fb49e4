import type { Point3 } from '../../math/vectors';

/** Side of the minimap's canvas in px. */
export const MINIMAP_SIZE = 186;
/** Round what must be found at a glance on any ground. */
export const MINIMAP_OUTLINE = 'rgba(21,25,26,.85)';

/** Where the player stands, where the hull points, and what the turret sees. */
export function drawMinimapPlayer(
  context: CanvasRenderingContext2D,
  player: { readonly pos: Readonly<Point3>; readonly yaw: number; readonly ty: number },
  { half, halfZ = half, size = MINIMAP_SIZE }: { half: number; halfZ?: number; size?: number },
): void {
  const x = ((player.pos.x + half) / (2 * half)) * size;
  const y = ((player.pos.z + halfZ) / (2 * halfZ)) * size;

  context.save();
  context.translate(x, y);
  context.rotate(Math.PI - player.yaw - player.ty);
  context.fillStyle = 'rgba(72,200,232,.22)';
  context.beginPath();
  context.moveTo(0, 0);
  context.arc(0, 0, 34, -Math.PI / 2 - 0.42, -Math.PI / 2 + 0.42);
  context.closePath();
  context.fill();
  context.restore();

  context.save();
  context.translate(x, y);
  context.rotate(Math.PI - player.yaw);
  context.fillStyle = '#4be08a';
  context.beginPath();
  context.moveTo(0, -5);
  context.lineTo(3.5, 4);
  context.lineTo(-3.5, 4);
  context.closePath();
  context.lineWidth = 2.5;
  context.strokeStyle = MINIMAP_OUTLINE;
  context.stroke();
  context.fill();
  context.restore();
}
