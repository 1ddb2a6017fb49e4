import { type Camera, Vector3 } from 'three';
import type { Point3 } from '../../../../src/math/vectors';
import type { FakePage } from '../../fake-page';
import { placeOnPage, type ScreenPlace } from '../../screen';

/** The guide as the page shows it at this moment. */
export interface Sign {
  readonly label: string;
  /** m, as written */
  readonly distance: number;
  /** '◇' while it stands over its target; else the way to look. */
  readonly symbol: string;
  /** Where its target must be, judged by the sign's place and distance; only while it stands over it. */
  readonly at?: Vector3;
}

/** What lies behind a place of the picture. */
type Look = (eye: Vector3, way: Vector3) => Vector3 | undefined;

const MARKERS = ['route-marker', 'world-mission-marker'] as const;
const RING = 'first-target';
/** px, of the stand-in's picture */
const RING_HALF = 16;
const SCREEN = { width: 1280, height: 720 };

export function readSign(page: FakePage, camera: Camera, player: Readonly<Point3>, look: Look): Sign | undefined {
  if (page.shown.get(RING)) return readRing(page, camera, player, look);
  const id = MARKERS.find((marker) => page.shown.get(marker));
  const place = id && placeOnPage(page, id);
  if (!place) return undefined;
  const text = (part: string): string => page.texts.get(`${id}-${part}`) ?? '';
  const distance = Number.parseInt(text('distance'), 10);
  const symbol = text('symbol');
  const at = symbol === '◇' ? placeAhead(place, distance, camera, player) : undefined;
  return { label: text('label'), distance, symbol, at };
}

/** The first minute's ring stands on what it names, and tells no distance. */
function readRing(page: FakePage, camera: Camera, player: Readonly<Point3>, look: Look): Sign {
  const [left = 0, top = 0] = (page.styles.get(`${RING} transform`) ?? '').match(/-?\d+/g)?.map(Number) ?? [];
  const place = { x: (left + RING_HALF) / (SCREEN.width / 2) - 1, y: 1 - (top + RING_HALF) / (SCREEN.height / 2) };
  const symbol = page.texts.get(`${RING}-symbol`) ?? '';
  const isThere = page.attributes.get(`${RING} data-offscreen`) === 'false';
  const { eye, way } = sightLine(place, camera);
  const at = isThere ? look(eye, way) : undefined;
  const distance = at ? at.distanceTo(new Vector3().copy(player)) : Number.NaN;
  return { label: page.texts.get(`${RING}-caption`) ?? '', distance, symbol, at };
}

function sightLine({ x, y }: ScreenPlace, camera: Camera): { eye: Vector3; way: Vector3 } {
  const eye = camera.getWorldPosition(new Vector3());
  return { eye, way: new Vector3(x, y, 0.5).unproject(camera).sub(eye).normalize() };
}

/** The far one of the two places on the line of sight that lie so far from the tank. */
function placeAhead(place: ScreenPlace, distance: number, camera: Camera, player: Readonly<Point3>): Vector3 {
  const { eye, way } = sightLine(place, camera);
  const back = eye.clone().sub(player);
  const along = -back.dot(way);
  const aside = back.lengthSq() - along ** 2;
  return eye.addScaledVector(way, along + Math.sqrt(Math.max(0, distance ** 2 - aside)));
}

/** Buttons that E presses as well. */
const OFFERS = ['underworld-action', 'cell-portal', 'cell-world-action'];

export const isOffered = (page: FakePage): boolean => OFFERS.some((button) => page.shown.get(button) === true);
