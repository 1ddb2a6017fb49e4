import { type PerspectiveCamera, Vector3 } from 'three';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { CameraObstacles } from '../../engine/contracts/tank-physics';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import type { FixedCamera } from '../../engine/contracts/worlds/further-world';
import { type SceneDrawer, SteadyArm } from '../../engine/library';
import { UP } from '../../math/axes';
import { aimDirection } from '../../math/ballistics';
import { aimTurret } from '../../models/tanks/aim-turret';
import type { Rounds } from './rounds';

/** How a world wants its tank to be seen; all in m. */
export interface CameraRig {
  /** Behind the turret; key C goes through them. */
  distances: readonly number[];
  /** Above the pivot, with a level gun. */
  rise: number;
  /** How far ahead along the gun it looks. */
  gaze: number;
  /** The least height above the ground: when it chases, and in the gunner view. */
  clearance: number;
  sightClearance: number;
}

interface TankCameraParts {
  ctx: Pick<HeightfieldWorldContext, 'player' | 'zoom' | 'frameDelta'>;
  physics: CameraObstacles;
  drawer: Pick<SceneDrawer, 'hide'>;
  rounds: Pick<Rounds, 'camera' | 'poseModels'>;
  ground: HeightAt;
  /** May move the chase camera's place and what it looks at, for a scene of the world's own. */
  stage?(place: Vector3, target: Vector3): void;
}

const PIVOT_HEIGHT = 3.3; // m
/** The camera climbs as the gun does, m per rad. */
const RISE_WITH_GUN = 7;
/** The gunner's eye in the frame of the gun's pivot, m. */
const SIGHT = new Vector3(0, 0.35, 5.7);
/** The share of its way that the camera makes in a sixtieth of a second. */
const EASING = 0.16;
const CHASE_FIELD = 62; // degrees
const SIGHT_FIELD = 30;

const pivot = new Vector3();
const wanted = new Vector3();
const target = new Vector3();

/** Chase camera and gunner view over a height field. */
export class TankCamera {
  /** False makes the camera jump to its place instead of easing there. */
  ready = false;
  /** Index of the chase distance. */
  mode = 0;
  inspection: FixedCamera | null = null;
  private readonly position = new Vector3();
  private readonly arm: SteadyArm;

  constructor(
    private readonly parts: TankCameraParts,
    private readonly rig: CameraRig,
  ) {
    this.arm = new SteadyArm(parts.physics);
  }

  /** Key C: the next view of a followed round, or else the next chase distance. */
  cycle(): void {
    const { camera: shotCamera } = this.parts.rounds;
    if (shotCamera.following) shotCamera.cycle();
    else this.mode = (this.mode + 1) % this.rig.distances.length;
  }

  /** Inside the scene drawer's frame, when the tank is posed. Takes the rounds back by `lag` seconds too. */
  place(camera: PerspectiveCamera, lag: number): void {
    const { ctx, rounds, drawer } = this.parts;
    const { t, yaw, ty, elev } = ctx.player;
    const dt = ctx.frameDelta();
    const isZoomed = ctx.zoom();
    aimTurret(t, yaw + ty, elev);
    rounds.poseModels(lag);

    this.findPlace(isZoomed);
    this.follow(camera.position, dt);
    if (this.inspection) camera.position.copy(this.inspection.position);
    camera.up.copy(UP);
    camera.lookAt(this.inspection?.target ?? target);
    camera.fov = isZoomed ? SIGHT_FIELD : CHASE_FIELD;
    camera.updateProjectionMatrix();
    camera.updateMatrixWorld();
    const isFollowing = rounds.camera.render(camera, dt, lag);
    // For this frame only: rounds pass through a hidden tank.
    if (isZoomed && !isFollowing) drawer.hide(t.g);
  }

  private findPlace(isZoomed: boolean): void {
    const { ctx, ground, stage } = this.parts;
    const { distances, rise, gaze, clearance, sightClearance } = this.rig;
    const { t, yaw, ty, elev } = ctx.player;
    pivot.copy(t.g.position).addScaledVector(UP, PIVOT_HEIGHT);
    wanted.set(0, rise + RISE_WITH_GUN * elev, -distances[this.mode]!);
    wanted.applyAxisAngle(UP, yaw + ty).add(pivot);
    aimDirection(yaw + ty, elev, target);
    target.multiplyScalar(gaze).add(pivot);
    if (isZoomed) t.pivot.localToWorld(wanted.copy(SIGHT));
    else stage?.(wanted, target);
    wanted.y = Math.max(wanted.y, ground(wanted.x, wanted.z) + (isZoomed ? sightClearance : clearance));
  }

  private follow(eye: Vector3, dt: number): void {
    const { arm, position } = this;
    if (!this.ready) arm.forget();
    arm.choose(pivot, wanted, dt);
    position.lerp(wanted, this.ready ? 1 - (1 - EASING) ** (60 * dt) : 1);
    this.ready = true;
    arm.hold(pivot, eye.copy(position), dt);
    if (this.parts.physics.cameraPointClear?.(eye) !== false) return;
    // The way round a corner leads through the wall; the place that it leads to is free.
    position.copy(wanted);
    arm.hold(pivot, eye.copy(position), dt);
  }
}
