import { type Camera, Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { GuideMarkerId, PageId } from '../../../contracts/page-elements';
import type { PageHost } from '../../../contracts/page-host';
import { placeOnScreen } from '../../../page/screen-place';
import type { MissionTarget } from '../mission-objective';

export type Side = 'left' | 'right' | 'up' | 'down';

/** A place of the picture: its middle is 0, its edges are -1 and 1, up is positive. */
interface GuidePlace {
  x: number;
  y: number;
  /** At the edge only: where the target lies from there. */
  side?: Side;
}

const ARROWS: Readonly<Record<Side, string>> = { left: '←', right: '→', up: '↑', down: '↓' };

/** What lies behind the camera is pointed to from the lower half. */
const BEHIND_HEIGHT = -0.4;
/** A panel may push a sign aside this far before it becomes an arrow. */
const NUDGE = 0.06;
/** An arrow needs less room than a sign, so it only becomes one again when its target has moved this far. */
const STEADY = 0.1;

const inCamera = new Vector3();
const projected = new Vector3();

/** A sign on the screen that stands over its target, or at the edge on the side where that lies. */
export class GuideMarker {
  target?: MissionTarget;
  /** An arrow is: phones held upright show it without its name. */
  private isShort = false;
  /** Where the target was when the sign last had room with its name; none once it has moved from there. */
  private roomy?: GuidePlace;

  constructor(
    private readonly page: PageHost,
    private readonly id: GuideMarkerId,
    parentId: PageId,
  ) {
    const marker = page.append('div', id, parentId);
    if (marker) {
      marker.className = 'guide-marker';
      marker.innerHTML = `<i id="${id}-symbol">◇</i><div><b id="${id}-label"></b><span id="${id}-distance"></span></div>`;
    }
    this.pointTo(undefined);
  }

  /** Without a target the sign goes. */
  pointTo(target: MissionTarget | undefined): void {
    this.target = target;
    if (!target) this.page.show(this.id, false);
  }

  /** Once a frame. */
  render(camera: Camera, player: Readonly<Point3>): void {
    if (this.target) this.lead(this.target, camera, player);
  }

  lead({ position, label }: MissionTarget, camera: Camera, player: Readonly<Point3>): void {
    const { page, id } = this;
    const wanted = guidePlace(position, camera);
    const place = page.clearPlace(id, wanted);
    const side = wanted.side ?? sideOf(wanted, place);
    const distance = Math.hypot(position[0] - player.x, position[1] - player.y, position[2] - player.z);
    const { roomy } = this;
    const hasStayed = roomy !== undefined && Math.hypot(wanted.x - roomy.x, wanted.y - roomy.y) < STEADY;
    this.isShort = side !== undefined || (this.isShort && hasStayed);
    // The page measures a sign now and then: one that has just swung there may only seem to have no room.
    if (!this.isShort || !hasStayed || wanted.side) this.roomy = side ? undefined : wanted;
    page.show(id, true);
    page.className(id, 'offscreen', this.isShort);
    placeOnScreen(page, id, place);
    // Words that lean by where a panel has pushed them would ask for other room each time.
    page.style(id, '--across', wanted.x.toFixed(2));
    page.text(`${id}-symbol`, side ? ARROWS[side] : '◇');
    page.text(`${id}-label`, label);
    page.text(`${id}-distance`, `${Math.round(distance)} м`);
  }
}

export function guidePlace(position: MissionTarget['position'], camera: Camera): GuidePlace {
  const isBehind = inCamera.fromArray(position).applyMatrix4(camera.matrixWorldInverse).z >= 0;
  const { x, y } = projected.fromArray(position).project(camera);
  if (isBehind) {
    // Its projection is upside down.
    if (Math.abs(x) <= 0.2) return { x: -x, y: -1, side: 'down' };
    return x > 0 ? { x: -1, y: BEHIND_HEIGHT, side: 'left' } : { x: 1, y: BEHIND_HEIGHT, side: 'right' };
  }
  if (Math.abs(x) >= 1) return { x: Math.sign(x), y: clamp(y, -1, 1), side: x < 0 ? 'left' : 'right' };
  if (Math.abs(y) >= 1) return { x, y: Math.sign(y), side: y < 0 ? 'down' : 'up' };
  return { x, y };
}

/** Where a target lies that a panel hides; none while the sign still stands at it. */
export function sideOf(target: Readonly<GuidePlace>, from: Readonly<GuidePlace>): Side | undefined {
  const x = target.x - from.x;
  const y = target.y - from.y;
  if (Math.hypot(x, y) < NUDGE) return undefined;
  if (Math.abs(x) > Math.abs(y)) return x < 0 ? 'left' : 'right';
  return y < 0 ? 'down' : 'up';
}
