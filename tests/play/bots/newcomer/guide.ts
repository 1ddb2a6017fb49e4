import { type Camera, Vector3 } from 'three';
import type { Point3 } from '../../../../src/math/vectors';
import type { FakePage } from '../../fake-page';
import { placeOnPage } from '../../screen';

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

const MARKERS = ['route-marker', 'world-mission-marker'] as const;

export function readSign(page: FakePage, camera: Camera, player: Readonly<Point3>): Sign | undefined {
  const id = MARKERS.find((marker) => page.shown.get(marker));
  const place = id && placeOnPage(page, id);
  if (!place) return undefined;
  const text = (part: string): string => page.texts.get(`${id}-${part}`) ?? '';
  const distance = Number.parseInt(text('distance'), 10);
  const symbol = text('symbol');
  const at = symbol === '◇' ? placeAhead(place, distance, camera, player) : undefined;
  return { label: text('label'), distance, symbol, at };
}

/** The far one of the two places on the line of sight that lie so far from the tank. */
function placeAhead({ x, y }: { x: number; y: number }, distance: number, camera: Camera, player: Readonly<Point3>) {
  const eye = camera.getWorldPosition(new Vector3());
  const way = new Vector3(x, y, 0.5).unproject(camera).sub(eye).normalize();
  const back = eye.clone().sub(player);
  const along = -back.dot(way);
  const aside = back.lengthSq() - along ** 2;
  return eye.addScaledVector(way, along + Math.sqrt(Math.max(0, distance ** 2 - aside)));
}

/** Buttons that E presses as well. */
const OFFERS = ['underworld-action', 'cell-portal', 'cell-world-action'];

export const isOffered = (page: FakePage): boolean => OFFERS.some((button) => page.shown.get(button) === true);
