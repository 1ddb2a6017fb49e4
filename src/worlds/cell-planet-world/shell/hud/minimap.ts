import type { Point3 } from '../../../../math/vectors';
import { hexColour } from '../../../cell-creatures';
import { MinimapProjection } from '../../../planet-trajectory';
import type { ShotTarget } from '../../surface/shot-target';
import type { HudWorld } from './hud-world';

/** m across the map. */
const SPAN = { compact: 240, detailed: 700 };
/** The caption's line stays free, px. */
const CAPTION_HEIGHT = 18;
const TANK_COLOUR = '#e9e1ab';

/** The surroundings, with the tank's nose up. */
export class PlanetMinimap {
  private readonly span: number;
  private readonly projection: MinimapProjection;
  private size = 0;

  constructor(private readonly world: HudWorld) {
    this.span = world.terrain.compact ? SPAN.compact : SPAN.detailed;
    this.projection = new MinimapProjection(world.tank, this.span);
  }

  draw(context: CanvasRenderingContext2D, size: number): void {
    this.size = size;
    this.projection.begin(size);
    context.clearRect(0, 0, size, size);
    context.fillStyle = '#102d30';
    context.fillRect(0, 0, size, size);
    this.drawDistricts(context);
    this.drawOrganelles(context);
    this.drawSites(context);
    const { enemies, raiders, activities } = this.world;
    for (const { entities } of [enemies, raiders, activities.enemies]) this.drawEnemies(context, entities);
    this.drawDevourer(context);

    const middle = size / 2;
    context.fillStyle = TANK_COLOUR;
    context.beginPath();
    context.moveTo(middle, middle - 6);
    context.lineTo(middle - 4, middle + 5);
    context.lineTo(middle + 4, middle + 5);
    context.fill();
    context.font = '10px Arial, sans-serif';
    context.textAlign = 'left';
    context.fillText(`ОКРЕСТНОСТИ · ${this.span} М`, 7, size - 7);
  }

  private drawDistricts(context: CanvasRenderingContext2D): void {
    context.globalAlpha = 0.4;
    for (const { position, radius, color } of this.world.locations.locations) {
      const { x, y } = this.pixelOf(position);
      if (Math.min(x, y) < -50 || Math.max(x, y) > this.size + 50) continue;
      context.fillStyle = hexColour(color);
      circle(context, x, y, Math.min(35, 0.5 * radius * this.projection.scale)).fill();
    }
    context.globalAlpha = 1;
  }

  private drawOrganelles(context: CanvasRenderingContext2D): void {
    const { organelles, metabolism, hazards } = this.world;
    context.lineWidth = 1.5;
    context.strokeStyle = '#f1d7a4';
    for (const { center } of organelles.organelleLayout) {
      const at = this.pixelWithin(center, 5);
      if (at) context.strokeRect(at.x - 4, at.y - 5, 8, 10);
    }
    context.lineWidth = 1;
    for (const { position, reserve } of metabolism.receptors) {
      const at = this.pixelWithin(position, 5);
      context.strokeStyle = reserve > 0 ? '#bded9b' : '#72c9be';
      if (at) circle(context, at.x, at.y, 3.5).stroke();
    }
    for (const { pos, phase } of hazards.entities) {
      const at = this.pixelWithin(pos, 5);
      context.fillStyle = phase === 'dormant' ? '#8bad53' : '#f4ac67';
      if (at && phase !== 'spent') context.fillRect(at.x - 2, at.y - 2, 4, 4);
    }
  }

  private drawSites(context: CanvasRenderingContext2D): void {
    context.lineWidth = 1.5;
    for (const { position, cleared } of this.world.activities.sites) {
      const at = this.pixelWithin(position, 4);
      context.strokeStyle = cleared ? '#a0dd9c' : '#e1bd82';
      if (at) context.strokeRect(at.x - 4, at.y - 4, 8, 8);
    }
  }

  private drawEnemies(context: CanvasRenderingContext2D, enemies: readonly ShotTarget[]): void {
    for (const { alive, kind, pos } of enemies) {
      if (!alive) continue;
      const { x, y } = this.pixelOf(pos);
      context.fillStyle = kind === 'driller' ? '#f49084' : '#e3bd72';
      circle(context, x, y, 3).fill();
    }
  }

  private drawDevourer(context: CanvasRenderingContext2D): void {
    const { position, radius, phase, inside, exit } = this.world.devourer;
    if (phase === 'destroyed') return;
    const ring = this.pixelOf(position);
    context.lineWidth = 2;
    context.strokeStyle = phase === 'escaped' ? '#9ed7aa' : '#e9aa81';
    circle(context, ring.x, ring.y, Math.max(4, radius * this.projection.scale)).stroke();
    context.lineWidth = 1;
    if (!inside) return;
    const { x, y } = this.pixelOf(exit.ground);
    context.fillStyle = exit.alive ? '#efbe72' : '#bfe69b';
    context.fillRect(x - 3, y - 3, 6, 6);
  }

  private pixelOf(point: Readonly<Point3>) {
    return this.projection.alongGround(point, this.world.terrain.radius);
  }

  /** Nothing for a point nearer to the map's edge than `margin` px. */
  private pixelWithin(point: Readonly<Point3>, margin: number) {
    const at = this.pixelOf(point);
    return Math.min(at.x, at.y) >= margin && at.x <= this.size - margin && at.y <= this.size - CAPTION_HEIGHT
      ? at
      : null;
  }
}

function circle(context: CanvasRenderingContext2D, x: number, y: number, radius: number): CanvasRenderingContext2D {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  return context;
}
