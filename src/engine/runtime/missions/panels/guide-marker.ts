import { type Camera, Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { GuideMarkerId, PageId } from '../../../contracts/page-elements';
import type { PageHost } from '../../../contracts/page-host';
import { placeOnScreen } from '../../../page/screen-place';
import type { MissionTarget } from '../mission-objective';

/** Where a marker stands: the middle of the screen is 0, its edges are -1 and 1, up is positive. */
interface MarkerPlace {
  x: number;
  y: number;
  symbol: string;
  onScreen: boolean;
}

const inCamera = new Vector3();
const projected = new Vector3();
const target = new Vector3();

/** A sign on the screen that stands over a place, or at the edge on the side where it lies. */
export class GuideMarker {
  constructor(
    private readonly page: PageHost,
    private readonly id: GuideMarkerId,
    parentId: PageId,
  ) {
    const marker = page.append('div', id, parentId);
    if (marker) {
      marker.className = 'guide-marker';
      marker.innerHTML = `<i id="${id}-symbol">◇</i><b id="${id}-label"></b><span id="${id}-distance"></span>`;
    }
    this.hide();
  }

  hide(): void {
    this.page.show(this.id, false);
  }

  show({ position, label }: MissionTarget, place: MarkerPlace, player: Readonly<Point3>): void {
    const { page, id } = this;
    const distance = Math.hypot(position[0] - player.x, position[1] - player.y, position[2] - player.z);
    page.show(id, true);
    page.className(id, 'offscreen', !place.onScreen);
    placeOnScreen(page, id, place);
    page.style(id, '--across', place.x.toFixed(2));
    page.text(`${id}-symbol`, place.symbol);
    page.text(`${id}-label`, label);
    page.text(`${id}-distance`, `${Math.round(distance)} м`);
  }
}

/** Keeps a marker of the underworld and the cell world clear of the panels above and below. */
export function missionMarkerPlace(
  { position }: MissionTarget,
  camera: Camera,
  { width, height }: { width: number; height: number },
): MarkerPlace {
  const lowest = width < 540 && height > 550 ? -0.27 : -0.5;
  const highest = height <= 450 ? 0 : 0.25;
  target.fromArray(position);
  const isBehind = inCamera.copy(target).applyMatrix4(camera.matrixWorldInverse).z >= 0;
  const { x, y, z } = projected.copy(target).project(camera);
  if (!isBehind && z < 1 && Math.abs(x) < 0.8 && y > lowest && y < highest)
    return { x, y, symbol: '◇', onScreen: true };
  const across = clamp(isBehind ? -x : x, -0.8, 0.8);
  const sideways = edgeArrow(across);
  const symbol = sideways ?? (!isBehind && y > highest ? '↑' : '↓');
  return { x: across, y: clamp(isBehind ? -0.4 : y, lowest, highest), symbol, onScreen: false };
}

/** The descent's marker has the screen to itself; what lies behind the camera sits low. */
export function routeMarkerPlace({ position }: MissionTarget, camera: Camera): MarkerPlace {
  const { x, y, z } = projected.fromArray(position).project(camera);
  if (Math.abs(z) < 1 && Math.abs(x) < 0.86 && Math.abs(y) < 0.72) return { x, y, symbol: '◇', onScreen: true };
  const isBehind = z > 1;
  const across = clamp(x, -0.82, 0.82) * (isBehind ? -1 : 1);
  return { x: across, y: isBehind ? -0.62 : clamp(y, -0.64, 0.64), symbol: edgeArrow(across) ?? '↓', onScreen: false };
}

function edgeArrow(x: number): string | undefined {
  if (x < -0.2) return '←';
  return x > 0.2 ? '→' : undefined;
}
