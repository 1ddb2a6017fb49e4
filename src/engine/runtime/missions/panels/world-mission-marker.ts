import type { Camera } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { EngineHost } from '../../../contracts/engine-host';
import type { MissionTarget } from '../mission-objective';
import { GuideMarker, missionMarkerPlace } from './guide-marker';

/** Points to the target of the world's mission. */
export class WorldMissionMarker {
  private readonly marker: GuideMarker;
  private target?: MissionTarget;

  constructor(private readonly host: Pick<EngineHost, 'page' | 'viewport'>) {
    this.marker = new GuideMarker(host.page, 'world-mission-marker', 'hud');
  }

  /** Without a target the marker goes. */
  update(target: MissionTarget | undefined): void {
    this.target = target;
    if (!target) this.marker.hide();
  }

  /** Once a frame. */
  render(camera: Camera, player: Readonly<Point3>): void {
    if (!this.target) return;
    this.marker.show(this.target, missionMarkerPlace(this.target, camera, this.host.viewport()), player);
  }
}
