import type { Camera } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { PageHost } from '../../../contracts/page-host';
import type { MissionTarget } from '../mission-objective';
import { GuideMarker } from './guide-marker';

/** Points to the target of the world's mission. */
export class WorldMissionMarker {
  private readonly marker: GuideMarker;
  private target?: MissionTarget;

  constructor(page: PageHost) {
    this.marker = new GuideMarker(page, 'world-mission-marker', 'hud');
  }

  /** Without a target the marker goes. */
  update(target: MissionTarget | undefined): void {
    this.target = target;
    if (!target) this.marker.hide();
  }

  /** Once a frame. */
  render(camera: Camera, player: Readonly<Point3>): void {
    if (this.target) this.marker.lead(this.target, camera, player);
  }
}
