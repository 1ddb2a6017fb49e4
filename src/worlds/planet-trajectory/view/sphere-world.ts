import type { Scene, Vector3 } from 'three';
import type { DevicePerformanceProfile } from '../../../catalogues/device-profiles';
import type { SoilState } from '../../../engine/contracts/korvant-game';
import type { LaserControl, ShotLaunch } from '../../../engine/contracts/sub-world';
import type { TankHitResult } from '../../../engine/contracts/tank-hit';
import type { SphericalWorldContext } from '../../../engine/contracts/world-context';
import type { FixedCamera } from '../../../engine/contracts/worlds/further-world';
import type { WorldSight } from '../../../engine/contracts/worlds/spherical-world';
import type { Point3, Triple } from '../../../math/vectors';
import { type HitWorld, showHitFeedback } from '../../world-combat-feedback';
import type { PlanetAtlasCamera } from '../cameras/planet-atlas-camera';
import type { PlanetShotCamera } from '../cameras/planet-shot-camera';
import type { SphereDriver } from '../gunnery/sphere-driver';
import type { SphereGunnery } from '../gunnery/sphere-gunnery';
import type { PlanetPhysics } from '../physics/planet-physics';
import type { WithTank } from '../physics/with-tank';
import type { SphereCameras } from './sphere-cameras';

interface SphereWorldParts {
  readonly ctx: SphericalWorldContext;
  readonly scene: Scene;
  readonly physics: WithTank<PlanetPhysics>;
  readonly performanceProfile: DevicePerformanceProfile;
  readonly driver: SphereDriver & { readonly soil: SoilState };
  readonly laser: LaserControl;
  readonly gunnery: SphereGunnery;
  readonly cameras: SphereCameras;
  readonly hud: {
    readonly atlasPanel: { refresh(): void };
    readonly minimap: { draw(context: CanvasRenderingContext2D, size: number): void };
  };
  readonly hitWorld: HitWorld;
}

/** What a round world answers out of the parts that all of them have. */
export class SphereWorld<Parts extends SphereWorldParts> {
  readonly ctx: Parts['ctx'];
  readonly scene: Scene;
  readonly physics: Parts['physics'];
  readonly performanceProfile: DevicePerformanceProfile;
  readonly soil: SoilState;
  readonly laser: Parts['laser'];
  readonly shotCamera: PlanetShotCamera;
  readonly atlas: PlanetAtlasCamera;
  readonly cameraLook: Vector3;
  /** Of turret and gun, when the tank was last here. */
  protected savedAim: { ty: number; elev: number } | undefined;

  constructor(protected readonly parts: Parts) {
    const { ctx, scene, physics, performanceProfile, driver, laser, cameras } = parts;
    this.ctx = ctx;
    this.scene = scene;
    this.physics = physics;
    this.performanceProfile = performanceProfile;
    this.soil = driver.soil;
    this.laser = laser;
    this.shotCamera = cameras.shotCamera;
    this.atlas = cameras.atlas;
    this.cameraLook = cameras.director.look;
  }

  get preview() {
    return this.parts.gunnery.preview.preview;
  }

  get inspection(): FixedCamera | null {
    return this.parts.cameras.director.inspection;
  }

  set inspection(view: FixedCamera | null) {
    this.parts.cameras.director.inspection = view;
  }

  combatHitFeedback(hit: TankHitResult): void {
    showHitFeedback(this.parts.hitWorld, hit);
  }

  aimGun(): Vector3 {
    return this.parts.gunnery.gun.aimGun();
  }

  launch(heavy = false): ShotLaunch {
    return this.parts.gunnery.gun.launch(heavy);
  }

  aimAt(point: Triple | Point3): boolean {
    const isOnTarget = this.parts.gunnery.solver.aimAt(point);
    this.updatePrediction();
    return isOnTarget;
  }

  aimChanged(): void {
    this.parts.gunnery.preview.aimChanged();
  }

  updatePrediction(): void {
    this.parts.gunnery.updatePrediction();
  }

  sight(eye?: Vector3): WorldSight {
    return this.parts.gunnery.preview.sight(this.laser, eye);
  }

  followChanged(on: boolean): void {
    this.parts.cameras.atlasMode.followChanged(on);
  }

  toggleAtlas(): boolean {
    return this.parts.cameras.atlasMode.toggle();
  }

  updateAtlasHud(): void {
    this.parts.hud.atlasPanel.refresh();
  }

  drawMini(context: CanvasRenderingContext2D, size: number): void {
    this.parts.hud.minimap.draw(context, size);
  }

  /** The tank stands where it was built or left, and aims as it did. */
  protected takeTankIn(): void {
    const { ctx, scene, driver, cameras } = this.parts;
    const { g } = ctx.player.t;
    scene.add(g);
    g.visible = true;
    g.scale.setScalar(1);
    Object.assign(ctx.player, this.savedAim);
    driver.jumped();
    cameras.chase.ready = false;
    ctx.resetControls();
  }
}
