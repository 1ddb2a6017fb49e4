/*
 * Builds a house in which every part names what holds it up, from the foundation through columns,
 * piers and lintels to gables and roof. While the walls go up, the builder records the ids and
 * extents of corners and lintels in a shared frame. Gables, roof and floors then read their
 * supports from that frame, so the walls must be complete before them. Gables and roof slopes get
 * rules with spans of support instead of a plain list, and these are attached once all the ids
 * they mention exist. Trimming and batching come last.
 */
import type { Triple } from '../../../math/vectors';
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import type { BayLevel, HouseBay, HouseFrame } from '../model/house-shape';
import { halfGableLoad, roofSlopeLoad } from '../model/load-rules';
import { HALF_GABLE_PRISM, roofWedgeShape } from '../model/structure-geometry';
import type { HalfGableRule, PartOptions, RoofRule, StructurePart, SupportSpan } from '../model/structure-part';
import { trimHouse } from './house-trim';

/**
 * Left out, these default to 12 by 12 m and two floors.
 */
export interface HouseOptions extends FlatPose {
  /** Outer size of the walls, m. */
  width?: number;
  depth?: number;
  floors?: number;
  color?: number;
  roofColor?: number;
}

/**
 * Serves both as a sign that mirrors coordinates and as a key into the records kept per side.
 */
type Side = -1 | 1;

/**
 * The order matters: pairs taken apart as `[left, right]` rely on −1 coming first.
 */
const SIDES: readonly Side[] = [-1, 1];
const STOREY = 3.2; // m
const WALL = 0.32;
const COLUMN = 0.42;
/**
 * Height gained between the eave and the ridge, over half the roof's width.
 */
const ROOF_RISE = 2.1;
const OVERHANG = 0.55;
const ROOF_THICKNESS = 0.22;
const JOINT = 0.04; // between two panels of a wall
/**
 * With the top at 2.45 this leaves windows 1.5 m high.
 */
const SILL = 0.95;
const WINDOW_TOP = 2.45;
const DOOR_TOP = 2.6;
const FRAME_COLOUR = 0xe4dec9;

/** A house whose collapse follows the load paths of a real one. Depends on its options alone. */
export function buildHouse(ctx: StructureContext, options: HouseOptions): DestructibleStructure {
  return new HouseBuilder(ctx, options).build();
}

/** Measures and the parts made so far, while a house is being built. */
class HouseBuilder {
  private readonly house: DestructibleStructure;
  private readonly width: number;
  private readonly depth: number;
  private readonly floors: number;
  private readonly wallColour: number;
  private readonly roofColour: number;
  private readonly wallHeight: number;
  /** Half the width of the roof, and the height of its underside at the eave. */
  private readonly run: number;
  private readonly eaveHeight: number;
  private readonly frame: HouseFrame;
  /**
   * Holds no real id until `build` makes the foundation, before anything that rests on it.
   */
  private foundation = 0;

  constructor(
    ctx: StructureContext,
    { x, y, z, yaw = 0, width = 12, depth = 12, floors = 2, color = 0xd8cfb8, roofColor = 0x8b5240 }: HouseOptions,
  ) {
    this.house = new DestructibleStructure(ctx, { x, y, z, yaw, kind: 'house', name: 'ДОМ В РАЗБОР', reward: 60 });
    this.width = width;
    this.depth = depth;
    this.floors = floors;
    this.wallColour = color;
    this.roofColour = roofColor;
    this.wallHeight = floors * STOREY;
    this.run = width / 2 + OVERHANG;
    // Lowers the eave so that the roof's underside meets the wall's top exactly at the wall line.
    // For a house 12 m wide with two floors, the slope drops 2.1 × 0.55 / 6.55 = 0.18 over the
    // overhang, giving 6.22 under walls of 6.4.
    this.eaveHeight = this.wallHeight - (ROOF_RISE * OVERHANG) / this.run;
    this.frame = {
      corners: [],
      bays: [],
      eave: { [-1]: [], 1: [] },
      front: { [-1]: [], 1: [] },
      lintels: Array.from({ length: floors }, () => []),
    };
  }

  build(): DestructibleStructure {
    const { house, width, depth, wallHeight, floors, frame } = this;
    this.foundation = house.part(0x979b8e, [width + 0.4, 0.32, depth + 0.4], [0, -0.16, 0], {
      tag: 'foundation',
      hp: 100,
    });
    // The order of these steps is fixed: gables look up corners and front lintels, and the roof
    // needs the eave lintels and the halves of the gables.
    this.raiseColumns();
    for (const axis of ['x', 'z'] as const) for (const side of SIDES) this.buildWall(axis, side);
    const halfGables = this.raiseGables();
    const slopes = this.layRoof(halfGables);
    // `Object.assign` returns the same house, so `shaped` is only a wider type for it. The
    // trimming reads these measures and ids.
    const shaped = Object.assign(house, {
      width,
      depth,
      wallHeight,
      roofRise: ROOF_RISE,
      topY: floors,
      frame,
      slopes,
      halfGables,
      gentleCollapse: true,
    });
    this.layFloors();
    trimHouse(shaped);
    return house.batch();
  }

  private raiseColumns(): void {
    for (const side of SIDES) {
      for (const z0 of [-this.depth / 2, this.depth / 2]) {
        const id = this.house.part(
          this.wallColour,
          [COLUMN, this.wallHeight, COLUMN],
          [(side * this.width) / 2, this.wallHeight / 2, z0],
          { tag: 'column', hp: 45, supports: [this.foundation] },
        );
        this.frame.corners.push({ id, side, z0 });
      }
    }
  }

  /** Axis "x": the walls under the eaves; "z": the end walls, with the door in the one at +z. */
  private buildWall(axis: 'x' | 'z', side: Side): void {
    const length = axis === 'x' ? this.depth : this.width;
    // Bays are about 4 m long, but there are at least two: 12 m gives three, and 5 m, which rounds
    // to one, gives two.
    const bays = Math.max(2, Math.round(length / 4));
    for (let i = 0; i < bays; i++) {
      const bay: HouseBay = { axis, side, i, last: i === bays - 1, levels: [] };
      const centre = -length / 2 + ((i + 0.5) * length) / bays;
      // The lowest storey rests on the foundation, and each one above on the lintels of the same
      // bay beneath it.
      let below = [this.foundation];
      for (let storey = 0; storey < this.floors; storey++) {
        // With an odd number of bays this is the middle one; with four it is bay 2, just past the
        // centre.
        const isDoor = axis === 'z' && side === 1 && storey === 0 && i === Math.floor(bays / 2);
        const level = this.buildBay(bay, centre, length / bays, storey, below, isDoor);
        bay.levels.push(level);
        this.frame.lintels[storey]?.push(...level.lintels);
        below = level.lintels;
      }
      this.frame.bays.push(bay);
    }
  }

  /**
   * Makes one bay of one storey: a sill unless there is a door, two piers beside the opening and a
   * lintel on top of them. On the top storey it also records what the lintels offer to the roof or
   * gable.
   */
  private buildBay(
    { axis, side }: HouseBay,
    centre: number,
    length: number,
    storey: number,
    below: number[],
    isDoor: boolean,
  ): BayLevel {
    const base = STOREY * storey;
    // Short bays narrow the opening so that the piers keep some width: at 4 m a window is 2.15
    // wide with piers of 0.925, at 2.5 m it is 1.9 with piers of 0.3.
    const opening = isDoor ? Math.min(2, length - 0.5) : Math.min(2.15, length - 0.6);
    const sillHeight = isDoor ? 0 : SILL;
    const top = isDoor ? DOOR_TOP : WINDOW_TOP;
    const middle = base + (top + sillHeight) / 2;
    const panel = (panelLength: number, height: number, along: number, y: number, supports: number[]) =>
      this.wallPart(axis, side, this.wallColour, panelLength, height, along, y, { tag: 'wall', hp: 30, supports });

    const sill = isDoor ? undefined : panel(length - JOINT, SILL, centre, base + SILL / 2, below);
    const [left, right] = SIDES.map((end) =>
      panel((length - opening) / 2, top - sillHeight, centre + (end * (length + opening)) / 4, middle, below),
    ) as [number, number];

    const lintelY = base + (top + STOREY) / 2;
    const isTop = storey === this.floors - 1;
    // True for a bay of an end wall that lies across x = 0, under the ridge. Its lintel is made in
    // two halves, each resting on its own pier, so each half of the gable has a separate piece
    // beneath it. With an even number of bays a joint falls on 0 and nothing is split.
    const isSplit = isTop && axis === 'z' && centre - length / 2 < 0 && centre + length / 2 > 0;
    const inner = length - JOINT;
    const lintels = isSplit
      ? SIDES.map((end) =>
          panel(inner / 2, STOREY - top, centre + (end * inner) / 4, lintelY, [end < 0 ? left : right]),
        )
      : [panel(inner, STOREY - top, centre, lintelY, [left, right])];

    let mullion: number | undefined;
    if (sill !== undefined) {
      const frame = (frameLength: number, height: number, y: number, supports: number[], need = 1) =>
        this.wallPart(axis, side, FRAME_COLOUR, frameLength, height, centre, y, {
          tag: 'frame',
          hp: 16,
          supports,
          need,
        });
      frame(opening + 0.08, 0.11, base + SILL, [sill]);
      // Comes after the lintels because it names them as supports together with the sill.
      mullion = frame(0.1, top - SILL, middle, [sill, ...lintels], 2);
    }
    if (isTop) {
      // Side walls feed the eave and end walls the front; lower storeys carry floors instead and
      // are not recorded here.
      const spans = (axis === 'x' ? this.frame.eave : this.frame.front)[side];
      lintels.forEach((id, j) => {
        // Extent along the wall. A whole lintel in a 4 m bay centred on 0 covers −1.98 to 1.98;
        // when split, the halves cover −1.98 to 0 and 0 to 1.98.
        const a0 = centre - length / 2 + JOINT / 2 + (j * inner) / lintels.length;
        const under = lintels.length > 1 ? [j === 0 ? left : right] : [left, right];
        spans.push({ id, a0, a1: a0 + inner / lintels.length, under });
      });
    }
    return { sill, mullion, piers: [left, right], lintel: lintels[0]!, lintels };
  }

  /** A panel of a wall: `along` runs along the wall. */
  private wallPart(
    axis: 'x' | 'z',
    side: Side,
    colour: number,
    length: number,
    height: number,
    along: number,
    y: number,
    options: PartOptions,
  ): number {
    // The axis names the direction the wall faces, not the one it runs in: an "x" wall stands at
    // ±width / 2 and runs along z.
    const size: Triple = axis === 'x' ? [WALL, height, length] : [length, height, WALL];
    const position: Triple = axis === 'x' ? [(side * this.width) / 2, y, along] : [along, y, (side * this.depth) / 2];
    return this.house.part(colour, size, position, options);
  }

  private raiseGables(): { id: number; sx: Side; gz: number }[] {
    const { house, width, depth, wallHeight, frame } = this;
    // From the top of the walls to the underside of the roof at the ridge, 1.92 m at the default
    // size.
    const height = this.eaveHeight + ROOF_RISE - wallHeight;
    const halves = [-depth / 2, depth / 2].flatMap((gz) =>
      SIDES.map((sx) => {
        const id = house.part(
          this.wallColour,
          [width / 2, height, WALL],
          [(sx * width) / 4, wallHeight + height / 2, gz],
          {
            geometry: HALF_GABLE_PRISM.geometry,
            convex: HALF_GABLE_PRISM.shape,
            inside: HALF_GABLE_PRISM.inside,
            rotation: sx < 0 ? [0, Math.PI, 0] : undefined,
            tag: 'gable',
            hp: 40,
          },
        );
        return { id, sx, gz };
      }),
    );
    // A second pass, because each half names the other as a support and both ids must exist.
    for (const { id, sx, gz } of halves) {
      // Exact comparison works here because both values come from the same expression, ±depth / 2.
      const corner = frame.corners.find(({ side, z0 }) => side === sx && z0 === gz);
      const other = halves.find((half) => half.gz === gz && half.sx !== sx);
      const base: SupportSpan[] = [];
      if (corner) base.push({ id: corner.id, a0: (sx * width) / 2 - COLUMN / 2, a1: (sx * width) / 2 + COLUMN / 2 });
      // The halves meet in a single line at the ridge, so this span has no length.
      if (other) base.push({ id: other.id, a0: 0, a1: 0 });
      for (const lintel of frame.front[gz < 0 ? -1 : 1]) {
        // Cuts the lintel to this half's side of x = 0. For the +x half a lintel from −1.98 to 0
        // becomes 0 to 0 and is dropped by the test below.
        const a0 = sx > 0 ? Math.max(0, lintel.a0) : lintel.a0;
        const a1 = sx > 0 ? lintel.a1 : Math.min(0, lintel.a1);
        if (a1 > a0) base.push({ id: lintel.id, a0, a1, crush: true, under: lintel.under });
      }
      // The centre of mass of a right triangle lies a third of the way from its upright edge:
      // width / 2 / 3, or 2 m for a width of 12.
      const rule: HalfGableRule = { base, com: (sx * width) / 6, margin: 0.3, z: gz, baseY: wallHeight };
      this.setRule(id, { halfGable: rule, load: halfGableLoad });
    }
    return halves;
  }

  private layRoof(halfGables: readonly { id: number; sx: Side; gz: number }[]): Record<Side, number> {
    const { house, width, depth, wallHeight, run, eaveHeight, frame } = this;
    const wedge = roofWedgeShape(run, ROOF_RISE, ROOF_THICKNESS);
    const tilt = Math.atan2(ROOF_RISE, run);
    const length = Math.hypot(run, ROOF_RISE);
    const roofDepth = depth + 2 * OVERHANG;
    // Height of the slab's centre: halfway up the slope, plus half the thickness measured
    // vertically, which is why it is divided by the cosine.
    const layer = eaveHeight + ROOF_RISE / 2 + ROOF_THICKNESS / 2 / Math.cos(tilt);
    const [left, right] = SIDES.map((side) =>
      house.part(this.roofColour, [length, ROOF_THICKNESS, roofDepth], [(side * run) / 2, layer, 0], {
        geometry: wedge.geometry,
        convex: wedge.shape,
        // On both sides the slab's outer end points down and away from the ridge.
        rotation: side > 0 ? [0, 0, -tilt] : [0, Math.PI, -tilt],
        inside: wedge.inside,
        tag: 'roof',
        hp: 45,
      }),
    ) as [number, number];
    const slopes = { [-1]: left, 1: right };

    const gableSpan = ({ id, gz }: { id: number; gz: number }) => ({ id, a0: gz - WALL / 2, a1: gz + WALL / 2 });
    // Runs after both slopes are made, since each one leans on the other at the ridge.
    for (const side of SIDES) {
      const columns = frame.corners.filter((corner) => corner.side === side);
      const eave: SupportSpan[] = [
        ...columns.map(({ id, z0 }) => ({ id, a0: z0 - COLUMN / 2, a1: z0 + COLUMN / 2, cap: 0.5 })),
        ...halfGables.filter(({ sx }) => sx === side).map((half) => ({ ...gableSpan(half), cap: 0.35 })),
        ...frame.eave[side].map((lintel) => ({ ...lintel, cap: 0.21, crush: true })),
      ];
      const opposite = { id: slopes[side > 0 ? -1 : 1], a0: -roofDepth / 2, a1: roofDepth / 2 };
      // `t` places the slab's middle between the ridge at 0 and the wall line at 1: with a run of
      // 6.55 and a width of 12 it is 3.275 / 6 = 0.55.
      const rule: RoofRule = {
        side,
        xe: (side * width) / 2,
        halfWidth: width / 2,
        wallTop: wallHeight,
        tan: ROOF_RISE / run,
        t: run / width,
        margin: 0.35,
        need: 0.6,
        eave,
        ridge: [opposite, ...halfGables.map(gableSpan)],
      };
      this.setRule(slopes[side], { roof: rule, load: roofSlopeLoad });
    }

    house.part(this.roofColour, [0.28, 0.28, depth + 1.15], [0, eaveHeight + 2.25, 0], {
      tag: 'ridge',
      hp: 25,
      supports: [left, right],
      need: 2,
    });
    // Each gutter hangs on its own slope and goes with that slope alone.
    for (const side of SIDES) {
      house.part(0x6c5145, [0.18, 0.18, depth + 0.9], [side * (width / 2 + 0.45), eaveHeight - 0.05, 0], {
        tag: 'gutter',
        hp: 16,
        supports: [slopes[side]],
      });
    }
    return slopes;
  }

  private layFloors(): void {
    const columns = this.frame.corners.map(({ id }) => id);
    // Starts at 1 because the foundation serves as the ground floor; a house of one storey gets no
    // slab. The top of each slab is level with the storey line, 3.2 m for the first.
    for (let storey = 1; storey < this.floors; storey++) {
      this.house.part(0xbebda9, [this.width - 0.3, 0.2, this.depth - 0.3], [0, STOREY * storey - 0.1, 0], {
        tag: 'floor',
        hp: 40,
        supports: [...columns, ...(this.frame.lintels[storey - 1] ?? [])],
      });
    }
  }

  /**
   * Adds rules to a part that already exists, which lets two parts refer to each other. An unknown
   * id is passed over silently.
   */
  private setRule(id: number, rule: Partial<StructurePart>): void {
    const part = this.house.parts.get(id);
    if (part) Object.assign(part, rule);
  }
}
