/*
 * Redraws the whole minimap at each call of `draw`, back to front: ground, route, halls and
 * furnaces, creatures, mechanisms, the working, then the dock, the tank and the height. World x
 * and z become pixels through `column` and `row`. These use the size that `draw` stores, so the
 * drawing methods work only after that is set. Creatures and the ramp are also sorted by height,
 * since the map is flat and the cavern is not.
 */
import { drawMinimapPlayer, MINIMAP_OUTLINE } from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import type { PointXZ } from '../../../math/vectors';
import type { CaveGround } from '../cave-ground';
import type { Foundry } from '../foundry/foundry';
import type { CaveWorking } from '../working/cave-working';
import { RadarGround } from './radar-ground';

interface MappedCave extends CaveGround {
  foundry: Foundry;
  working: CaveWorking;
}

/** What lies within so many metres of the tank's height is on its level: the ramp, creatures, the depot. */
const LEVEL = { route: 24, creatures: 30, depot: 8 };

/** The whole cavern, squeezed into the minimap's square. */
export class CaveMinimap {
  private readonly ground: RadarGround;
  /** px */
  private size = 0;

  constructor(private readonly cave: MappedCave) {
    // Made once and kept, because it watches the floor and remembers what has changed between
    // draws.
    this.ground = new RadarGround(cave.ctx.supplies.makeCanvas, cave.floor);
  }

  draw(pen: CanvasRenderingContext2D, size: number): void {
    const { player, layout } = this.cave;
    // Must come before the first drawing method: at size 0 all points would fall on the corner.
    this.size = size;
    // Paired with the restore at the end, so that colours, widths and fonts do not leak into the
    // caller's context.
    pen.save();
    pen.clearRect(0, 0, size, size);
    this.ground.draw(pen, size);
    this.drawRoute(pen);
    this.drawFoundry(pen);
    this.drawCreatures(pen);
    this.drawMechanisms(pen);
    this.drawWorking(pen);
    pen.strokeStyle = '#ebce84';
    pen.lineWidth = 2;
    this.circle(pen, layout.dock, 5).stroke();
    drawMinimapPlayer(pen, player, { half: layout.grid.half, halfZ: layout.grid.halfZ, size });
    pen.fillStyle = '#d7e5df';
    label(pen, `${Math.round(player.pos.y)} м / ВЫРАБОТКА`, 'bold 11px sans-serif', 7, size - 7);
    pen.restore();
  }

  private drawRoute(pen: CanvasRenderingContext2D): void {
    const { expanse, player } = this.cave;
    const { route } = expanse;
    pen.lineWidth = 3;
    // The two turns lie over one another: the tank's own comes last.
    for (const isLevel of [false, true]) {
      pen.strokeStyle = isLevel ? '#c2d2c3' : '#73818666';
      pen.beginPath();
      // Takes the route in pairs, so one with fewer than two points draws nothing.
      for (let index = 1; index < route.length; index++) {
        const from = route[index - 1]!;
        const to = route[index]!;
        // The comparison with the level is made first, then matched with the pass. A stretch from
        // -40 to -50 has its middle at -45; for a tank at -30 that is 15 away, so it is left to
        // the second pass.
        if (Math.abs((from.y + to.y) / 2 - player.pos.y) < LEVEL.route !== isLevel) continue;
        pen.moveTo(this.column(from.x), this.row(from.z));
        pen.lineTo(this.column(to.x), this.row(to.z));
      }
      // One stroke for the whole pass: the faint colour is translucent, and separate strokes would
      // darken where stretches meet.
      pen.stroke();
    }
  }

  private drawFoundry(pen: CanvasRenderingContext2D): void {
    const { layout, foundry } = this.cave;
    pen.fillStyle = '#788887';
    for (const { x, z, width, depth } of layout.halls) {
      // A hall's x and z are its centre. Both edges are converted and the size taken from their
      // difference.
      const [left, top] = [this.column(x - width / 2), this.row(z - depth / 2)];
      pen.fillRect(left, top, this.column(x + width / 2) - left, this.row(z + depth / 2) - top);
    }
    for (const { pos, isLit } of foundry.furnaces) this.square(pen, pos, 6, isLit ? '#ffc066' : '#343a3a');
  }

  private drawCreatures(pen: CanvasRenderingContext2D): void {
    const { life, player } = this.cave;
    for (const { alive, pos, species, alerted } of life.creatures) {
      // A creature exactly 30 above or below is still drawn.
      if (!alive || Math.abs(pos.y - player.pos.y) > LEVEL.creatures) continue;
      pen.fillStyle = alerted ? '#ff7775' : '#8c807d';
      this.circle(pen, pos, species.mark).fill();
    }
  }

  private drawMechanisms(pen: CanvasRenderingContext2D): void {
    for (const { structure, active } of this.cave.foundry.mechanisms) {
      this.square(pen, structure.pos, 4, active ? '#61c7c9' : '#c9edee');
    }
  }

  private drawWorking(pen: CanvasRenderingContext2D): void {
    const { working, player } = this.cave;
    const [x, y] = [this.column(working.origin.x), this.row(working.origin.z)];
    // The mark stands at the working's origin, but the arrow goes by the depot's height. With the
    // depot at -20 and the tank at -32 the rise is 12, so the text reads ↑-20: the depot's own
    // height, not the distance.
    const rise = working.depot.y - player.pos.y;
    const arrow = rise > LEVEL.depot ? '↑' : rise < -LEVEL.depot ? '↓' : '';
    pen.strokeStyle = pen.fillStyle = working.claimed ? '#72d3ac' : '#e2b86c';
    pen.lineWidth = 1.5;
    pen.strokeRect(x - 4, y - 4, 8, 8);
    const text = `ШТРЕК ${arrow}${Math.round(working.depot.y)}м`;
    // Text is at most 63 wide, so with its left edge held to size - 65 it ends 2 px inside the
    // map. The lower limit of 12 keeps it below the top edge.
    label(pen, text, 'bold 9px sans-serif', clamp(x - 25, 3, this.size - 65), Math.max(12, y - 7), 63);
  }

  private square(pen: CanvasRenderingContext2D, { x, z }: PointXZ, side: number, colour: string): void {
    pen.fillStyle = colour;
    pen.fillRect(this.column(x) - side / 2, this.row(z) - side / 2, side, side);
  }

  /**
   * Leaves the path open to the caller, who fills or strokes the pen it returns.
   */
  private circle(pen: CanvasRenderingContext2D, { x, z }: PointXZ, radius: number): CanvasRenderingContext2D {
    pen.beginPath();
    pen.arc(this.column(x), this.row(z), radius, 0, 2 * Math.PI);
    return pen;
  }

  /**
   * The grid is centred on 0: x of minus half the width gives 0, and plus half gives the full
   * size.
   */
  private column(x: number): number {
    return (x / this.cave.layout.grid.width + 0.5) * this.size;
  }

  /**
   * Scaled by depth, apart from x, so a cavern that is not square still fills the map.
   */
  private row(z: number): number {
    return (z / this.cave.layout.grid.depth + 0.5) * this.size;
  }
}

/** Outlined, because it may lie over the lava or the ramp. */
function label(pen: CanvasRenderingContext2D, text: string, font: string, x: number, y: number, widest?: number): void {
  // The fill colour is the caller's and must be set beforehand; the stroke's colour and width are
  // overwritten here.
  pen.font = font;
  pen.textAlign = 'left';
  pen.textBaseline = 'alphabetic';
  pen.lineJoin = 'round';
  pen.lineWidth = 3;
  pen.strokeStyle = MINIMAP_OUTLINE;
  // Outline first, so that the letters cover its inner half and stay legible.
  pen.strokeText(text, x, y, widest);
  pen.fillText(text, x, y, widest);
}
