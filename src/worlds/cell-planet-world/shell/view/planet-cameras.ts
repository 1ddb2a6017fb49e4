import type { PerspectiveCamera, Vector3 } from 'three';
import {
  AtlasMode,
  CameraDirector,
  type ChaseArm,
  ChaseCamera,
  NEAR_ARM,
  PlanetAtlasCamera,
  PlanetShotCamera,
} from '../../../planet-trajectory';
import type { CellPlanet } from '../cell-planet';
import { CAVITY_ARMS, constrainDevourerCamera } from '../devourer/cavity-camera';

const HIGH_ARM: Record<'compact' | 'detailed', ChaseArm> = {
  compact: { up: 55, back: 80, ahead: 30 },
  detailed: { up: 210, back: 310, ahead: 80 },
};
/** The atlas frames this much above the base radius, m. */
const ATLAS_MARGIN = 67;

/** The planet's views: behind the turret or through its sight, with a shell, from orbit, and for inspection. */
export class PlanetCameras {
  readonly chase: ChaseCamera;
  readonly shotCamera: PlanetShotCamera;
  readonly atlas: PlanetAtlasCamera;
  readonly director: CameraDirector;
  readonly atlasMode: AtlasMode;
  /** Ids of what the chase camera passes through: the player's wreck, and whatever makes way for the view. */
  readonly noObstacles = new Set(['player']);
  private isHigh = false;

  constructor(private readonly planet: CellPlanet) {
    const { ctx, player, radius, physics, tank, gunnery } = planet;
    const passing = { ignoreIds: this.noObstacles };
    const chase = new ChaseCamera({
      player,
      physics,
      tank,
      gun: gunnery.gun,
      obstacle: (from, to) => planet.props.contact(from, to, passing),
      backOff: 0.015,
    });
    const shotCamera = new PlanetShotCamera({ radius });
    const atlas = new PlanetAtlasCamera(planet, { frameRadius: radius + ATLAS_MARGIN });
    const director = new CameraDirector({
      ctx,
      world: planet,
      physics,
      chase,
      shotCamera,
      atlas,
      props: {
        // Cargo falls among the pieces of its carrier, which would draw the camera right into it.
        contact: (from, to) => planet.props.contact(from, to, { ignoreSource: planet.effects }),
        get bodies() {
          return planet.props.bodies;
        },
      },
      shots: () => gunnery.shots.list,
      screen: () => ({ ...ctx.supplies.viewport(), panel: planet.hud.atlasPanel.rectangle() }),
      far: 14000,
      shake: 0.48,
    });
    this.atlasMode = new AtlasMode({
      ctx,
      atlas,
      director,
      chase,
      available: () => planet.active,
      shown: (open) => {
        this.isHigh = false;
        if (!open) ctx.resetControls();
        planet.hud.showPanels();
      },
      refresh: () => planet.hud.atlasPanel.refresh(),
    });
    this.chase = chase;
    this.shotCamera = shotCamera;
    this.atlas = atlas;
    this.director = director;
  }

  /** 0 is near behind the tank, 1 high above it, 2 the atlas. */
  get cameraMode(): number {
    return this.atlas.active ? 2 : Number(this.isHigh);
  }

  /** The picture is taken through the gun's sight. */
  get isSighting(): boolean {
    return this.planet.ctx.zoom() && !this.isOverview;
  }

  /** The camera is away from the tank. */
  get isOverview(): boolean {
    return this.atlas.active || this.director.following || this.director.inspection !== null;
  }

  /** Key C: near, high, atlas, and round again. With a shell it changes the angle. */
  cycleCamera(): void {
    if (this.shotCamera.following) this.shotCamera.cycle();
    else if (this.cameraMode > 0) this.atlasMode.toggle();
    else {
      this.isHigh = true;
      this.chase.ready = false;
    }
  }

  atlasAction(action: string, value?: unknown): boolean {
    const isAtPreset = action === 'enter' && value !== undefined && value !== null;
    const done = this.atlasMode.action(isAtPreset ? 'preset' : action, value);
    if (done && action === 'focus') this.planet.activities.track(String(value));
    return done;
  }

  /** Once a picture, while the tank is posed for it. */
  place(camera: PerspectiveCamera, lag: number): void {
    const { ctx, compact, devourer } = this.planet;
    const { chase } = this;
    const isSwallowed = devourer.inside && !this.atlas.active;
    if (ctx.zoom()) chase.throughSight();
    else if (isSwallowed) chase.behind(CAVITY_ARMS[this.isHigh ? 'high' : 'near']);
    else chase.behind(this.isHigh ? HIGH_ARM[compact ? 'compact' : 'detailed'] : NEAR_ARM);
    chase.settle(ctx.frameDelta(), ctx.paused(), isSwallowed ? this.keepInCavity : undefined);
    this.director.place(camera, lag);
  }

  private readonly keepInCavity = (anchor: Vector3, place: Vector3): void => {
    constrainDevourerCamera(this.planet, this.planet.devourer, anchor, place);
  };
}
