import type { PerspectiveCamera, Vector3 } from 'three';
import type { SurfaceStage } from '../start/surface-stage';

export type SkyParts = Pick<SurfaceStage, 'sun' | 'sunDisc' | 'sunHalo' | 'skyDome' | 'flashLight'>;

/** Sun and sky are never reached: they go along with the tank and the camera. */
export class SkyFollow {
  constructor(private readonly sky: SkyParts) {}

  update(dt: number, camera: PerspectiveCamera, player: Vector3): void {
    const { sun, sunDisc, sunHalo, skyDome, flashLight } = this.sky;
    skyDome.position.copy(camera.position);
    sun.position.set(player.x + 134, player.y + 88, player.z + 76);
    sun.target.position.copy(player);
    sunDisc.position.set(player.x + 640, player.y + 420, player.z + 364);
    sunDisc.lookAt(camera.position);
    sunHalo.position.copy(sunDisc.position);
    sunHalo.quaternion.copy(sunDisc.quaternion);
    flashLight.intensity *= Math.exp(-9 * dt);
  }
}
