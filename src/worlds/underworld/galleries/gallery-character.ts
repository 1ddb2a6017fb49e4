/*
 * Works out the zones once, in the constructor, then furnishes them with frames, puddles and
 * stock. After that the puddles alone need telling: of changes to the ground, which may drain
 * them, and of the camera at render, which shows or hides them by distance.
 */
import type { Camera, Vector3 } from 'three';
import type { DestructibleStructure } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';
import type { CaveLamp, MineSite } from '../industry/mine-site';
import { type GalleryZone, galleryZones } from './gallery-zones';
import { Puddle } from './puddle';
import { buildFrame, buildRouteStock, type GalleryFrame } from './timber-work';

/** A zone's two stacks of stock stand so far askew, rad. */
const STOCK_TURNS = [0.1, -0.15] as const;

/** Gives some rooms and the landing bank a worked look: timber frames with lamps, puddles and stock. */
export class GalleryCharacter {
  readonly zones: readonly GalleryZone[];
  readonly frames: GalleryFrame[] = [];
  readonly puddles: Puddle[] = [];
  readonly props: DestructibleStructure[] = [];

  /** `lamps` gets those of the frames. */
  constructor(site: MineSite, lamps: CaveLamp[]) {
    const { expanse } = site;
    this.zones = galleryZones(expanse.rooms, site.height);
    for (const zone of this.zones) {
      this.frames.push(...zone.frames.map((spot, number) => buildFrame(site, zone, spot, number)));
      this.puddles.push(...zone.wet.map((spot) => new Puddle(zone, spot, expanse.support)));
      // There must be no more details in a zone than turns. Both kinds of zone list two; a third
      // would read undefined and make the stack's yaw NaN.
      this.props.push(...zone.details.map((spot, index) => buildRouteStock(site, zone, spot, STOCK_TURNS[index]!)));
    }
    // The caller's array is extended in place with the same lamp objects that the frames hold.
    lamps.push(...this.frames.map(({ lamp }) => lamp));
    site.structureContext.scene.add(...this.puddles.map(({ mesh }) => mesh));
  }

  groundChanged(centre: Readonly<Point3>, radius: number): void {
    for (const puddle of this.puddles) puddle.groundChanged(centre, radius);
  }

  render({ position }: Camera): void {
    for (const puddle of this.puddles) puddle.show(position);
  }

  state() {
    // Vectors become [x, y, z] arrays, so the report shares none of them with the live zones and
    // frames.
    const triples = (points: readonly Vector3[]) => points.map((point) => point.toArray());
    return {
      zones: this.zones.map(({ id, kind, room, origin, out, side, wet, ruby }) => ({
        id,
        kind,
        room,
        origin: origin.toArray(),
        out: out.toArray(),
        side: side.toArray(),
        wet: triples(wet),
        ruby: triples(ruby),
      })),
      frames: this.frames.map(({ id, zone, position, clearWidth, clearHeight, structure, lamp }) => ({
        id,
        zone,
        position: position.toArray(),
        clearWidth,
        clearHeight,
        parts: structure.parts.size,
        lamp: lamp.position.toArray(),
      })),
      wetPatches: this.puddles.filter(({ isWet }) => isWet).length,
      stock: this.props.length,
      newPointLights: 0,
    };
  }
}
