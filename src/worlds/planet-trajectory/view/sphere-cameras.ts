import type { SphericalWorldContext } from '../../../engine/contracts/world-context';
import type { PlanetAtlasCamera } from '../cameras/planet-atlas-camera';
import type { PlanetShotCamera } from '../cameras/planet-shot-camera';
import { AtlasMode, type AtlasModeParts } from './atlas-mode';
import { CameraDirector, type CameraDirectorParts } from './camera-director';
import { ChaseCamera, type ChaseCameraParts } from './chase-camera';

type CamerasParts = Omit<
  ChaseCameraParts & CameraDirectorParts & AtlasModeParts,
  'ctx' | 'player' | 'touch' | 'chase' | 'director'
>;

/** A round world's four views: behind the turret or through its sight, with a shell, from orbit, and for inspection. */
export class SphereCameras {
  readonly chase: ChaseCamera;
  readonly shotCamera: PlanetShotCamera;
  readonly atlas: PlanetAtlasCamera;
  readonly director: CameraDirector;
  readonly atlasMode: AtlasMode;

  constructor(
    protected readonly ctx: SphericalWorldContext,
    parts: CamerasParts,
  ) {
    const chase = new ChaseCamera({ ...parts, player: ctx.player, touch: ctx.touchMode });
    const director = new CameraDirector({ ...parts, ctx, chase });
    this.chase = chase;
    this.director = director;
    this.shotCamera = parts.shotCamera;
    this.atlas = parts.atlas;
    this.atlasMode = new AtlasMode({ ...parts, ctx, chase, director });
  }

  /** The frame is drawn through the gun's sight. */
  get isSighting(): boolean {
    return this.ctx.zoom() && !this.isOverview;
  }

  /** The camera is away from the tank. */
  get isOverview(): boolean {
    return this.atlas.active || this.director.following || this.director.inspection !== null;
  }
}
