import { Vector3 } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { SupportAt } from '../rock/cave-expanse';
import { type CaveRoom, roomSpot } from '../rock/room-plan';
import { EAST, SOUTH, sideOf } from '../rock/sheet-plan';

/** A place with a worked look, and the spots of what stands, grows and hangs there. Their heights are the origin's. */
export interface GalleryZone {
  readonly id: string;
  readonly kind: 'ruby-working' | 'wet-gallery' | 'wet-bank';
  readonly room: number | undefined;
  readonly origin: Readonly<Vector3>;
  readonly out: Readonly<Vector3>;
  readonly side: Readonly<Vector3>;
  readonly yaw: number;
  readonly frames: readonly Vector3[];
  readonly wet: readonly Vector3[];
  readonly ruby: readonly Vector3[];
  readonly details: readonly Vector3[];
}

/** Every other room, ruby and wet by turns, and the bank by the entry. */
export function galleryZones(rooms: readonly CaveRoom[], height: HeightAt): GalleryZone[] {
  const bank: GalleryZone = {
    id: 'landing-bank',
    kind: 'wet-bank',
    room: undefined,
    origin: new Vector3(0, height(0, -65), -65),
    out: SOUTH,
    side: EAST,
    yaw: 0,
    frames: [new Vector3(0, 0, -85)],
    wet: [new Vector3(-25, 0, -85), new Vector3(-23, 0, -61)],
    ruby: [],
    details: [new Vector3(27, 0, -73), new Vector3(26, 0, -53)],
  };
  return [...rooms.filter((_, index) => index % 2 === 0).map(roomZone), bank];
}

function roomZone(room: CaveRoom, index: number): GalleryZone {
  const spot = (side: number, out: number) => roomSpot(room, side, out);
  const isRuby = index % 2 === 0;
  return {
    id: `gallery-${room.id}`,
    kind: isRuby ? 'ruby-working' : 'wet-gallery',
    room: room.id,
    origin: room.interior,
    out: room.outward,
    side: sideOf(room.outward),
    yaw: room.yaw,
    // The first room's second frame stands in the repair gallery.
    frames: index === 0 ? [spot(0, -18), spot(0, 42)] : [spot(0, -17)],
    wet: [spot(-27, -14), spot(-28, 8), ...(isRuby ? [] : [spot(27, -8), spot(28, 12)])],
    ruby: isRuby ? [spot(18, -9), spot(17, 14)] : [],
    details: [spot(30, -8), spot(29, 15)],
  };
}

/** The spot on the zone's floor. */
export function onZoneFloor(zone: GalleryZone, spot: Readonly<Vector3>, support: SupportAt): Vector3 {
  return spot.clone().setY(support(spot.x, spot.z, zone.origin.y + 7));
}
