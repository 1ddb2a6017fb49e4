import { Color, DataTexture } from 'three';
import type { PointXZ } from '../../../../math/vectors';
import { latticeHash } from '../ground-noise';

/** Parcels lie in rows like bricks, turned against the map's grid; m and rad. */
const PARCEL = { length: 38, width: 25, turn: 0.5 };
/** Each row is shifted against the last by this share of a parcel's length. */
const STAGGER = 0.37;
/** The rows wander by so many metres, in waves of so many radians to the metre. */
const WANDER = { by: 7, wave: 0.021 };
/** Parcels along a side of the picture that holds them all. */
const SIDE = 80;
/** Between a crop and its parcel's border, where the hedge stands; m. */
export const HEADLAND = 1.6;
/** Parcels as near as this to a house are farmed, m; and so many of those lie fallow. */
const FARMED_WITHIN = 95;
const FALLOW = 0.15;
/** A parcel is tried at these shares of its length and width; so many of the places may be poor soil. */
const PROBES = [0.1, 0.3, 0.5, 0.7, 0.9].flatMap((along) => [0.15, 0.5, 0.85].map((across) => ({ along, across })));
const MOST_POOR = 4;
const [COS, SIN] = [Math.cos(PARCEL.turn), Math.sin(PARCEL.turn)];

export interface Crop {
  /** Of the ground between the plants, and of the plants. */
  readonly ground: number;
  readonly plant: number;
  readonly form: 'stalks' | 'blades' | 'flowers';
}

type PlaceTest = (x: number, z: number) => boolean;

const WHEAT: Crop = { ground: 0xb8a260, plant: 0xe2ca82, form: 'stalks' };
const CROPS: readonly Crop[] = [
  WHEAT,
  WHEAT,
  WHEAT,
  { ground: 0x9dac54, plant: 0xf0d444, form: 'flowers' },
  { ground: 0x5c8c4c, plant: 0x78ac5a, form: 'stalks' },
  { ground: 0x8a7054, plant: 0x7fb04a, form: 'blades' },
  { ground: 0x8c88a4, plant: 0xb496e4, form: 'flowers' },
];

/**
 * `fieldAt`: the crop's colour and how much of it covers a place; `across` is the way over its furrows, m, and
 * `furrows` how that changes with the place.
 */
export const FIELDS = /* glsl */ `
uniform sampler2D fieldCrops;
vec4 fieldAt( vec2 spot, out float across, out float border, out vec2 furrows ) {
  const vec2 size = vec2( ${PARCEL.length}.0, ${PARCEL.width}.0 );
  const vec2 along = vec2( ${COS}, ${SIN} );
  float row = dot( spot, along );
  float wander = ${WANDER.wave} * row;
  across = dot( spot, vec2( - along.y, along.x ) ) + ${WANDER.by}.0 * sin( wander );
  furrows = vec2( - along.y, along.x ) + ${WANDER.by * WANDER.wave} * cos( wander ) * along;
  vec2 parcel = vec2( row, across ) / size;
  parcel.x += ${STAGGER} * floor( parcel.y );
  vec2 inside = ( 0.5 - abs( fract( parcel ) - 0.5 ) ) * size;
  border = min( inside.x, inside.y );
  vec4 crop = textureLod( fieldCrops, ( floor( parcel ) + 0.5 ) / ${SIDE}.0 + 0.5, 0.0 );
  return vec4( crop.rgb * crop.rgb, crop.a );
}
`;

const colour = new Color();

/** The farmland round the villages. It is only paint and plants: the ground under it is the grass that it was. */
export class Fields {
  readonly texture: DataTexture;
  /** Of the place last asked for: to its parcel's border, m. */
  border = 0;
  private readonly texels = new Uint8Array(4 * SIDE * SIDE);
  private readonly crops = new Map<number, Crop>();

  constructor(private readonly seed: number) {
    this.texture = new DataTexture(this.texels, SIDE, SIDE);
    this.texture.needsUpdate = true;
  }

  /** Takes the parcels near houses that are open all over, and fertile for the most part. */
  sow(houses: readonly PointXZ[], isOpen: PlaceTest, isFertile: PlaceTest): void {
    for (let row = 1 - SIDE / 2; row < SIDE / 2 - 1; row++) {
      for (let column = 1 - SIDE / 2; column < SIDE / 2 - 1; column++) {
        const luck = latticeHash(this.seed, column, row);
        const [x, z] = placeIn(column + 0.5, row + 0.5);
        if (luck < FALLOW || !isOpen(x, z)) continue;
        if (!houses.some((house) => (house.x - x) ** 2 + (house.z - z) ** 2 < FARMED_WITHIN ** 2)) continue;
        const probes = PROBES.map(({ along, across }) => placeIn(column + along, row + across));
        const poor = probes.filter((place) => !isFertile(...place)).length;
        if (poor > MOST_POOR || !probes.every((place) => isOpen(...place))) continue;
        this.plant(keyOf(column, row), CROPS[Math.floor(luck * 997) % CROPS.length]!);
      }
    }
    this.texture.needsUpdate = true;
  }

  /** What grows in the parcel of a place; sets `border`. It must agree with the shader's `fieldAt`. */
  cropAt(x: number, z: number): Crop | undefined {
    const along = COS * x + SIN * z;
    const v = (COS * z - SIN * x + WANDER.by * Math.sin(WANDER.wave * along)) / PARCEL.width;
    const row = Math.floor(v);
    const u = along / PARCEL.length + STAGGER * row;
    const column = Math.floor(u);
    this.border = Math.min(
      (0.5 - Math.abs(u - column - 0.5)) * PARCEL.length,
      (0.5 - Math.abs(v - row - 0.5)) * PARCEL.width,
    );
    return Math.max(Math.abs(column), Math.abs(row)) < SIDE / 2 ? this.crops.get(keyOf(column, row)) : undefined;
  }

  isSown(x: number, z: number): boolean {
    return this.cropAt(x, z) !== undefined && this.border > HEADLAND;
  }

  private plant(key: number, crop: Crop): void {
    const { r, g, b } = colour.set(crop.ground);
    this.crops.set(key, crop);
    this.texels.set([255 * Math.sqrt(r), 255 * Math.sqrt(g), 255 * Math.sqrt(b), 255], 4 * key);
  }
}

function keyOf(column: number, row: number): number {
  return (row + SIDE / 2) * SIDE + column + SIDE / 2;
}

/** From parcels to the map's metres. */
function placeIn(u: number, v: number): [x: number, z: number] {
  const along = (u - STAGGER * Math.floor(v)) * PARCEL.length;
  const across = v * PARCEL.width - WANDER.by * Math.sin(WANDER.wave * along);
  return [COS * along - SIN * across, SIN * along + COS * across];
}
