import { type PerspectiveCamera, Vector3 } from 'three';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { CameraObstacles } from '../../engine/contracts/tank-physics';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import type { FixedCamera } from '../../engine/contracts/worlds/further-world';
import { CHASE_FIELD, ChaseCamera, type ChaseRig, type SceneDrawer, SIGHT_FIELD } from '../../engine/library';
import { UP } from '../../math/axes';
import type { Rounds } from './rounds';

interface TankCameraParts {
  ctx: Pick<HeightfieldWorldContext, 'player' | 'touchMode' | 'zoom' | 'paused' | 'frameDelta'>;
  physics: CameraObstacles;
  drawer: Pick<SceneDrawer, 'hide'>;
  rounds: Pick<Rounds, 'camera' | 'poseModels'>;
  ground: HeightAt;
  /** May move the chase camera's place and what it looks at, for a scene of the world's own. */
  stage?(place: Vector3, gaze: Vector3): void;
}

/** The cameras of a further world on a height field: behind the tank, through its sight, with a round. */
export class TankCamera {
  /** False makes the camera jump to its place instead of easing there. */
  ready = false;
  /** Index of the chase distance. */
  mode = 0;
  inspection: FixedCamera | null = null;
  private readonly gaze = new Vector3();
  private readonly chase: ChaseCamera;

  constructor(
    private readonly parts: TankCameraParts,
    private readonly rig: ChaseRig,
  ) {
    const { ctx, physics, ground, stage } = parts;
    this.chase = new ChaseCamera({ player: ctx.player, physics, touch: ctx.touchMode, floor: ground, stage }, rig);
  }

  /** Key C: the next view of a followed round, or else the next chase distance. */
  cycle(): void {
    const { camera: shotCamera } = this.parts.rounds;
    if (shotCamera.following) shotCamera.cycle();
    else this.mode = (this.mode + 1) % this.rig.distances.length;
  }

  /** What must not be hidden: the tank, while the camera is behind it. */
  get subject(): Vector3 | undefined {
    const { ctx, rounds } = this.parts;
    return ctx.zoom() || rounds.camera.following || this.inspection ? undefined : ctx.player.t.g.position;
  }

  /** Inside the scene drawer's frame, when the tank is posed. Takes the rounds back by `lag` seconds too. */
  place(camera: PerspectiveCamera, lag: number): void {
    const { ctx, rounds, drawer } = this.parts;
    const { gaze, inspection, mode } = this;
    const { g } = ctx.player.t;
    const dt = ctx.frameDelta();
    const isSighting = ctx.zoom();
    rounds.poseModels(lag);
    this.chase.follow(camera, gaze, {
      dt,
      tank: g.position,
      mode,
      isSighting,
      isPaused: ctx.paused(),
      isCut: !this.ready,
    });
    this.ready = true;
    if (inspection) camera.position.copy(inspection.position);
    camera.up.copy(UP);
    camera.lookAt(inspection?.target ?? gaze);
    camera.fov = isSighting ? SIGHT_FIELD : CHASE_FIELD;
    camera.updateProjectionMatrix();
    camera.updateMatrixWorld();
    const isFollowing = rounds.camera.render(camera, dt, lag);
    // For this frame only: rounds pass through a hidden tank.
    if (isSighting && !isFollowing) drawer.hide(g);
  }
}
