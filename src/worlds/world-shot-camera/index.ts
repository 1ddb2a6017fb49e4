import { type PerspectiveCamera, Vector3 } from 'three';
import type { CameraObstacles } from '../../engine/contracts/tank-physics';
import { clearCameraArm, ShotOrbit } from '../../engine/library';

/** A round of the player as the camera sees it. */
export interface FollowedRound {
  readonly p: Vector3;
  readonly v: Vector3;
  readonly ammo?: { readonly id?: string; readonly radius?: number };
  /** Set while it is stuck and waits for its fuse. */
  readonly fuse?: number;
}

/** What the camera asks of the flat world that it serves. */
interface FollowedWorld {
  readonly player: { readonly alive: boolean };
  readonly physics: CameraObstacles;
  readonly ctx: { followEnabled(): boolean; followState(on: boolean): void };
  /** Rounds in flight. */
  readonly shots: readonly FollowedRound[];
}

interface Impact {
  position: Vector3;
  velocity: Vector3;
  /** m */
  radius: number;
  /** Seconds that it is still shown. */
  remaining: number;
}

const IMPACT_SECONDS = 0.85;
const USUAL_RADIUS = 9; // m
const SHORTEST_ARM = 0.25; // m
const IMPACT_RISE = 1.3; // m
const FIELD_OF_VIEW = 46; // degrees

const lookAt = new Vector3();

/** Flies with the player's round through a flat further world and frames where it struck. */
export class WorldShotCamera {
  readonly orbit = new ShotOrbit();
  following = false;
  shot?: FollowedRound;
  impact?: Impact;

  constructor(readonly world: FollowedWorld) {}

  /** With the first round of each shot of the player. */
  begin(shot: FollowedRound): void {
    this.shot = shot;
    this.impact = undefined;
    this.orbit.beginFlight();
  }

  stop(): void {
    this.shot = undefined;
    this.impact = undefined;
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
      this.impact = {
        position: shot.p.clone(),
        velocity: shot.v.clone(),
        radius: shot.ammo?.radius ?? USUAL_RADIUS,
        remaining: IMPACT_SECONDS,
      };
      this.shot = undefined;
    }
    if (!this.impact) return;
    this.impact.remaining -= dt;
    if (this.impact.remaining <= 0) this.impact = undefined;
  }

  /** Places the camera; false when the world's own camera is wanted. The round is drawn `lag` seconds back. */
  render(camera: PerspectiveCamera, dt = 1 / 60, lag = 0): boolean {
    const { world, orbit, shot, impact } = this;
    this.following = world.ctx.followEnabled() && (shot ?? impact) !== undefined;
    world.ctx.followState(this.following);
    if (!this.following) return false;
    orbit.update(dt);
    if (shot) {
      lookAt.copy(shot.p).addScaledVector(shot.v, shot.fuse === undefined ? -lag : 0);
      orbit.position(lookAt, shot.v, camera.position, dt);
    } else if (impact) {
      lookAt.copy(impact.position);
      lookAt.y += IMPACT_RISE;
      orbit.impactPosition(impact.position, impact.velocity, impact.radius, dt, camera.position);
    }
    clearCameraArm(world.physics, lookAt, camera.position, SHORTEST_ARM);
    orbit.capture(!shot && impact ? impact.position : lookAt, camera.position, dt);
    camera.up.set(0, 1, 0);
    camera.lookAt(lookAt);
    camera.fov = FIELD_OF_VIEW;
    camera.updateProjectionMatrix();
    camera.updateMatrixWorld();
    return true;
  }

  state(): Record<string, unknown> {
    const phase = this.shot ? 'flight' : this.impact ? 'impact' : 'idle';
    return { ...this.orbit.state(), following: this.following, phase, projectile: this.shot?.ammo?.id };
  }
}
