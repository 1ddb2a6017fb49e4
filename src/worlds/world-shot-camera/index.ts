import { type PerspectiveCamera, Vector3 } from 'three';
import type { ViewState } from '../../engine/contracts/control-state';
import type { CameraObstacles } from '../../engine/contracts/tank-physics';
import { IMPACT_VIEW, SHELL_FIELD, ShellCamera, ShotOrbit } from '../../engine/library';
import { UP } from '../../math/axes';

/** A round of the player as the camera sees it. */
export interface FollowedRound {
  readonly p: Vector3;
  readonly v: Vector3;
  /** Blast radius, m. */
  readonly R: number;
  readonly ammo?: { readonly id: string };
}

/** What the camera asks of the flat world that it serves. */
interface FollowedWorld {
  readonly player: { readonly alive: boolean };
  readonly physics: CameraObstacles;
  readonly ctx: { followEnabled(): boolean; followState(on: boolean): void };
  /** Rounds in flight. */
  readonly shots: readonly FollowedRound[];
}

const gaze = new Vector3();

/** Notes which round of a flat further world the shell camera films, and where it has struck. */
export class WorldShotCamera {
  readonly orbit = new ShotOrbit();
  following = false;
  shot?: FollowedRound;
  private readonly scene: Pick<ViewState, 'followedShell' | 'impactFollow'> = {};
  private readonly camera: ShellCamera;

  constructor(readonly world: FollowedWorld) {
    const { physics, shots } = world;
    this.camera = new ShellCamera({ physics, orbit: this.orbit, rounds: shots, scene: this.scene });
  }

  /** With the first round of each shot of the player. */
  begin(shot: FollowedRound): void {
    this.film(shot);
    this.orbit.beginFlight();
  }

  stop(): void {
    this.film(undefined);
    this.following = false;
    this.world.ctx.followState(false);
  }

  drag(dx: number, dy: number): void {
    this.orbit.drag(dx, dy);
  }

  zoom(step: number): void {
    this.orbit.zoom(step);
  }

  cycle(): void {
    this.orbit.cycle();
  }

  /** One fixed step of the world. */
  update(dt: number): void {
    const { shot, world } = this;
    if (!world.player.alive) {
      this.stop();
      return;
    }
    if (shot && !world.shots.includes(shot)) {
      const { p, v, R } = shot;
      this.film(undefined);
      this.scene.impactFollow = { position: p.clone(), direction: v.clone(), R, time: IMPACT_VIEW };
    }
    this.camera.age(dt);
  }

  /** Places the camera; false when the world's own camera is wanted. The round is drawn `lag` seconds back. */
  render(camera: PerspectiveCamera, dt = 1 / 60, lag = 0): boolean {
    const { ctx } = this.world;
    this.following = ctx.followEnabled() && this.camera.film(camera.position, gaze, { dt, lag });
    ctx.followState(this.following);
    if (!this.following) return false;
    camera.up.copy(UP);
    camera.lookAt(gaze);
    camera.fov = SHELL_FIELD;
    camera.updateProjectionMatrix();
    camera.updateMatrixWorld();
    return true;
  }

  state(): Record<string, unknown> {
    const phase = this.shot ? 'flight' : this.scene.impactFollow ? 'impact' : 'idle';
    return { ...this.orbit.state(), following: this.following, phase, projectile: this.shot?.ammo?.id };
  }

  private film(shot: FollowedRound | undefined): void {
    this.shot = shot;
    this.scene.followedShell = shot;
    this.scene.impactFollow = undefined;
  }
}
