import { type PerspectiveCamera, Vector3 } from 'three';
import type { SurfaceStage } from './surface-stage';

type SkyParts = Pick<SurfaceStage, 'sun' | 'sunDisc' | 'sunHalo' | 'skyDome' | 'flashLight'>;

/** From the tank to the light that throws its shadow, m. */
export const TO_SUN = new Vector3(134, 88, 76);
/** The shadow map's own axes on the ground. */
const across = new Vector3(0, 1, 0).cross(TO_SUN).normalize();
const along = TO_SUN.clone().normalize().cross(across);
const centre = new Vector3();

/** Sun and sky are never reached: they go along with the tank and the camera. */
export class SkyFollow {
  constructor(private readonly sky: SkyParts) {}

  update(dt: number, camera: PerspectiveCamera, player: Vector3): void {
    const { sunDisc, sunHalo, skyDome, flashLight } = this.sky;
    skyDome.position.copy(camera.position);
    this.placeSun(player);
    sunDisc.position.set(player.x + 640, player.y + 420, player.z + 364);
    sunDisc.lookAt(camera.position);
    sunHalo.position.copy(sunDisc.position);
    sunHalo.quaternion.copy(sunDisc.quaternion);
    flashLight.intensity *= Math.exp(-9 * dt);
  }

  /** In whole points of the shadow map, or the edges of all shadows would swim while the tank drives. */
  private placeSun(player: Vector3): void {
    const { sun } = this.sky;
    const { camera, mapSize } = sun.shadow;
    const point = (camera.right - camera.left) / mapSize.x;
    centre.copy(player);
    for (const axis of [across, along]) {
      const place = player.dot(axis);
      centre.addScaledVector(axis, Math.round(place / point) * point - place);
    }
    sun.target.position.copy(centre);
    sun.position.copy(centre).add(TO_SUN);
  }
}
