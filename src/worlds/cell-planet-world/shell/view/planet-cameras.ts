import type { PerspectiveCamera, Vector3 } from 'three';
import {
  AtlasMode,
  CameraDirector,
  type ChaseArm,
  ChaseCamera,
  type FollowedShot,
  NEAR_ARM,
  type PlanetAtlasCamera,
  type PlanetGun,
  type PlanetShotCamera,
  type TankOnSphere,
} from '../../../planet-trajectory';
import type { BarePlanet } from '../../surface/bare-planet';
import type { CellPlanetProps } from '../../surface/colliders/cell-planet-props';
import type { CellPlanetEffects } from '../../surface/fragments/cell-planet-effects';
import { CAVITY_ARMS, constrainDevourerCamera } from '../devourer/cavity-camera';
import type { Devourer } from '../devourer/devourer';

interface CameraParts extends BarePlanet {
  readonly tank: TankOnSphere;
  readonly gun: PlanetGun;
  readonly shotCamera: PlanetShotCamera;
  readonly atlas: PlanetAtlasCamera;
  readonly props: CellPlanetProps;
  readonly effects: CellPlanetEffects;
  readonly devourer: Devourer;
  shots(): readonly FollowedShot[];
  /** A district was chosen in the atlas. */
  track(regionId: string): void;
  readonly panels: {
    /** The atlas has opened or closed. */
    show(): void;
    refreshAtlas(): void;
    atlasRectangle(): DOMRect | undefined;
  };
}

const HIGH_ARM: Record<'compact' | 'detailed', ChaseArm> = {
  compact: { up: 55, back: 80, ahead: 30 },
  detailed: { up: 210, back: 310, ahead: 80 },
};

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

  constructor(private readonly parts: CameraParts) {
    const { ctx, clock, physics, tank, gun, shotCamera, atlas, props, panels } = parts;
    const { player } = ctx;
    const passing = { ignoreIds: this.noObstacles };
    const chase = new ChaseCamera({
      player,
      physics,
      tank,
      gun,
      obstacle: (from, to) => props.contact(from, to, passing),
      backOff: 0.015,
    });
    const director = new CameraDirector({
      ctx,
      world: {
        get active() {
          return clock.active;
        },
        get clock() {
          return clock.time;
        },
      },
      physics,
      chase,
      shotCamera,
      atlas,
      props: {
        // Cargo falls among the pieces of its carrier, which would draw the camera right into it.
        contact: (from, to) => props.contact(from, to, { ignoreSource: parts.effects }),
        bodies: props.bodies,
      },
      shots: parts.shots,
      screen: () => ({ ...ctx.supplies.viewport(), panel: panels.atlasRectangle() }),
      far: 14000,
      shake: 0.48,
    });
    this.atlasMode = new AtlasMode({
      ctx,
      atlas,
      director,
      chase,
      available: () => clock.active,
      shown: (open) => {
        this.isHigh = false;
        if (!open) ctx.resetControls();
        panels.show();
      },
      refresh: panels.refreshAtlas,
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

  /** The frame is drawn through the gun's sight. */
  get isSighting(): boolean {
    return this.parts.ctx.zoom() && !this.isOverview;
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
    if (done && action === 'focus') this.parts.track(String(value));
    return done;
  }

  /** Once a frame, while the tank is posed for it. */
  place(camera: PerspectiveCamera, lag: number): void {
    const { ctx, terrain, devourer } = this.parts;
    const { chase } = this;
    const isSwallowed = devourer.inside && !this.atlas.active;
    if (ctx.zoom()) chase.throughSight();
    else if (isSwallowed) chase.behind(CAVITY_ARMS[this.isHigh ? 'high' : 'near']);
    else chase.behind(this.isHigh ? HIGH_ARM[terrain.compact ? 'compact' : 'detailed'] : NEAR_ARM);
    chase.settle(ctx.frameDelta(), ctx.paused(), isSwallowed ? this.keepInCavity : undefined);
    this.director.place(camera, lag);
  }

  private readonly keepInCavity = (anchor: Vector3, place: Vector3): void => {
    constrainDevourerCamera(this.parts, this.parts.devourer, anchor, place);
  };
}
