import { flatLength } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { EngineHost } from '../../contracts/engine-host';
import type { WorldSite } from '../../contracts/flat-terrain';
import type { GameEntity } from '../../contracts/game-entity';
import type { PlayerRecord } from '../../contracts/player-record';
import type { ArcadeMarker } from '../../contracts/set-pieces';
import type { HeightfieldWorld } from '../../contracts/worlds/heightfield-world';
import type { SphericalWorld } from '../../contracts/worlds/spherical-world';
import { drawMinimapPlayer, MINIMAP_OUTLINE, MINIMAP_SIZE } from '../../rendering/minimap-player';
import { drawRail, type MappedLand, paintLand } from './minimap-terrain';

export interface MinimapContext {
  readonly host: Pick<EngineHost, 'page' | 'makeCanvas'>;
  readonly land: MappedLand;
  readonly player: PlayerRecord;
  readonly entities: readonly GameEntity[];
  readonly places: { readonly sites: readonly WorldSite[]; readonly focusedSiteId?: string };
  arcadeMarkers(): readonly ArcadeMarker[];
  /** Where the selected contract stands, while contracts are played. */
  contract(): Point3 | undefined;
  currentWorld(): HeightfieldWorld | SphericalWorld | undefined;
}

/** Colour and radius in px of what moves or stands on the map; other kinds aren't marked. */
const entityMarks: Readonly<Record<string, readonly [colour: string, radius: number]>> = {
  enemy: ['#ff4d4d', 3],
  train: ['#ffd24d', 2],
  bomber: ['#ff8ae0', 3],
  house: ['rgba(230,230,230,.75)', 2],
  traffic: ['rgba(120,200,255,.7)', 1.4],
};

const siteColours: Readonly<Record<string, string>> = { oil: '#d39a51', grove: '#387e4c' };

/** What moves the tank's mark by a pixel: turns of the hull's arrow and of the turret's wedge, rad. */
const PIXEL_TURN = { hull: 0.15, turret: 0.03 };

/** The map in the corner: the land as it was at the start, and on it what matters now. */
export class Minimap {
  private readonly context: CanvasRenderingContext2D | undefined;
  private readonly land: HTMLCanvasElement | undefined;
  /** The tank as it was last drawn. */
  private readonly shown = { x: 0, z: 0, hull: 0, turret: 0 };

  constructor(private readonly ctx: MinimapContext) {
    const { page, makeCanvas } = ctx.host;
    this.context = page.element<HTMLCanvasElement>('mini')?.getContext('2d') ?? undefined;
    this.land = drawLand(makeCanvas(MINIMAP_SIZE, MINIMAP_SIZE), ctx.land);
  }

  /** By a pixel, since the last drawing. The maps of spheres turn with the tank, so there all marks move with it. */
  hasTankMoved(): boolean {
    const { shown, ctx } = this;
    const { pos, yaw, ty } = ctx.player;
    const world = ctx.currentWorld();
    if (world && 'radius' in world) return true;
    const width = world?.grid.width ?? 2 * ctx.land.terrain.half;
    return (
      flatLength(pos.x - shown.x, pos.z - shown.z) > width / MINIMAP_SIZE ||
      Math.abs(yaw - shown.hull) > PIXEL_TURN.hull ||
      Math.abs(yaw + ty - shown.turret) > PIXEL_TURN.turret
    );
  }

  draw(): void {
    const { context, ctx, shown } = this;
    if (!context) return;
    const { pos, yaw, ty } = ctx.player;
    Object.assign(shown, { x: pos.x, z: pos.z, hull: yaw, turret: yaw + ty });
    const world = ctx.currentWorld();
    if (world) {
      world.drawMini(context, MINIMAP_SIZE);
      return;
    }
    context.clearRect(0, 0, MINIMAP_SIZE, MINIMAP_SIZE);
    if (this.land) context.drawImage(this.land, 0, 0);
    context.lineWidth = 2;
    this.drawContract(context);
    this.drawSites(context);
    for (const { kind, color, position } of ctx.arcadeMarkers()) {
      context.strokeStyle = color;
      this.ring(context, position, kind === 'rockfall' ? 4 : 3);
    }
    this.drawEntities(context);
    drawMinimapPlayer(context, ctx.player, ctx.land.terrain);
  }

  private drawContract(context: CanvasRenderingContext2D): void {
    const contract = this.ctx.contract();
    if (!contract) return;
    context.strokeStyle = '#ffcf62';
    this.ring(context, contract, 6);
  }

  private drawSites(context: CanvasRenderingContext2D): void {
    const { sites, focusedSiteId } = this.ctx.places;
    for (const { id, x, z } of sites) {
      context.fillStyle = id === focusedSiteId ? '#ffdf88' : (siteColours[id] ?? '#93d3cd');
      context.fillRect(this.across(x) - 3, this.down(z) - 3, 6, 6);
    }
  }

  private drawEntities(context: CanvasRenderingContext2D): void {
    context.strokeStyle = MINIMAP_OUTLINE;
    for (const entity of this.ctx.entities) {
      const mark = entityMarks[entity.kind];
      if (!mark || !entity.alive || entity.rock) continue;
      context.fillStyle = mark[0];
      context.beginPath();
      context.arc(this.across(entity.pos.x), this.down(entity.pos.z), mark[1], 0, 2 * Math.PI);
      if (entity.kind === 'enemy') context.stroke();
      context.fill();
    }
  }

  private ring(context: CanvasRenderingContext2D, { x, z }: Point3, radius: number): void {
    context.beginPath();
    context.arc(this.across(x), this.down(z), radius, 0, 2 * Math.PI);
    context.stroke();
  }

  private across(x: number): number {
    const { half } = this.ctx.land.terrain;
    return ((x + half) / (2 * half)) * MINIMAP_SIZE;
  }

  private down(z: number): number {
    const { halfZ } = this.ctx.land.terrain;
    return ((z + halfZ) / (2 * halfZ)) * MINIMAP_SIZE;
  }
}

function drawLand(canvas: HTMLCanvasElement | undefined, land: MappedLand): HTMLCanvasElement | undefined {
  const context = canvas?.getContext('2d');
  if (!context) return undefined;
  const picture = context.createImageData(MINIMAP_SIZE, MINIMAP_SIZE);
  paintLand(picture.data, MINIMAP_SIZE, land);
  context.putImageData(picture, 0, 0);
  drawRail(context, MINIMAP_SIZE, land);
  return canvas;
}
