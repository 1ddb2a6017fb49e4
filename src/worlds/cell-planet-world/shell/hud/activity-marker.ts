import { type Camera, Vector3 } from 'three';
import { placeOnScreen } from '../../../../engine/library';
import type { PlanetPhysics } from '../../../planet-trajectory';
import type { PlanetPage } from './planet-page';

export interface MarkedPlace {
  position: Readonly<Vector3>;
  /** From the tank, m. */
  distance: number;
  label: string;
}

const MARKER = 'planet-activity-marker';
/** m */
const REACH = 500;
const LIFT = 7;
/** Of the half picture. */
const EDGE = { x: 0.94, y: 0.85 };

const anchor = new Vector3();

/** Floats over where the player should go, while that can be seen. */
export class ActivityMarker {
  constructor(
    private readonly page: PlanetPage,
    private readonly physics: Pick<PlanetPhysics, 'upAt' | 'groundContact'>,
  ) {
    page.append('span', MARKER, 'hud');
    this.hide();
  }

  hide(): void {
    this.page.show(MARKER, false);
  }

  place(camera: Camera, target: MarkedPlace | null): void {
    const { page } = this;
    const isShown = target !== null && target.distance <= REACH && this.isInSight(camera, target.position);
    page.show(MARKER, isShown);
    if (!isShown) return;
    page.text(MARKER, `${target.label} · ${Math.ceil(target.distance)} м`);
    placeOnScreen(page, MARKER, page.clearPlace(MARKER, anchor));
  }

  /** Leaves `anchor` on the picture. */
  private isInSight(camera: Camera, position: Readonly<Vector3>): boolean {
    const { physics } = this;
    physics.upAt(position, anchor).multiplyScalar(LIFT).add(position);
    if ((physics.groundContact(camera.position, anchor, 0.1)?.fraction ?? 1) < 0.98) return false;
    const { x, y, z } = anchor.project(camera);
    return Math.abs(z) < 1 && Math.abs(x) <= EDGE.x && Math.abs(y) <= EDGE.y;
  }
}
