import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import { MinimapProjection, type TankOnSphere } from '../../planet-trajectory';
import type { GlobeHost, GlobePopulation } from '../world/collaborators';
import type { SitePoints } from './site-points';

interface GlobeMinimapParts extends Pick<GlobeHost, 'player'> {
  tank: TankOnSphere;
  content: Pick<GlobePopulation, 'enemies' | 'arcade'>;
  sites: SitePoints;
}

/** m */
const SPAN = 220;
/** No dot comes nearer to the edge, px. */
const MARGIN = 4;

const offset = new Vector3();

/** What lies round the tank, with its nose at the top. */
export class GlobeMinimap {
  private readonly projection: MinimapProjection;

  constructor(private readonly parts: GlobeMinimapParts) {
    this.projection = new MinimapProjection(parts.tank, SPAN);
  }

  draw(context: CanvasRenderingContext2D, size: number): void {
    const { content, sites } = this.parts;
    const half = size / 2;
    this.projection.begin(size);
    context.clearRect(0, 0, size, size);
    context.fillStyle = '#183737';
    context.fillRect(0, 0, size, size);
    for (const point of sites.all()) this.dot(context, half, point, '#d9bd80', 2);
    for (const { alive, pos } of content.enemies) if (alive) this.dot(context, half, pos, '#ff746c', 3);
    for (const { position, color, kind } of content.arcade.markers()) {
      this.dot(context, half, position, color, kind === 'torpedo' ? 3 : 2);
    }
    context.fillStyle = '#eff0cb';
    context.beginPath();
    context.moveTo(half, half - 5);
    context.lineTo(half - 4, half + 4);
    context.lineTo(half + 4, half + 4);
    context.fill();
  }

  private dot(context: CanvasRenderingContext2D, half: number, point: Point3, colour: string, radius: number): void {
    if (offset.subVectors(point, this.parts.player.pos).length() > SPAN / 2) return;
    const { x, y } = this.projection.fromAbove(offset);
    if (Math.max(Math.abs(x - half), Math.abs(y - half)) >= half - MARGIN) return;
    context.fillStyle = colour;
    context.beginPath();
    context.arc(x, y, radius, 0, 2 * Math.PI);
    context.fill();
  }
}
