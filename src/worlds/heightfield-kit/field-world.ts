/*
 * Answers the common requests of a world on a height field by forwarding them to its parts. The
 * constructor copies the plain references once, while the two camera properties go through to the
 * tank camera at every read and write. The class is generic, so a world can pass a larger set of
 * parts and still reach them with their own types through `parts`.
 */
import type { Scene } from 'three';
import type { HeightAt } from '../../engine/contracts/ground-queries';
import type { LaserControl } from '../../engine/contracts/sub-world';
import type { TankHitResult } from '../../engine/contracts/tank-hit';
import type { HeightfieldWorldContext } from '../../engine/contracts/world-context';
import type { FixedCamera } from '../../engine/contracts/worlds/further-world';
import type { TankDriver, TerrainPhysics } from '../../engine/library';
import { type HitWorld, showHitFeedback } from '../world-combat-feedback';
import type { WorldShotCamera } from '../world-shot-camera';
import type { Rounds } from './rounds';
import type { TankCamera } from './tank-camera';

interface FieldWorldParts {
  readonly ctx: HeightfieldWorldContext;
  readonly scene: Scene;
  readonly height: HeightAt;
  readonly physics: TerrainPhysics;
  readonly driver: TankDriver;
  readonly rounds: Rounds;
  readonly laser: LaserControl;
  readonly tankCamera: TankCamera;
  readonly feedback: HitWorld;
}

/** What a world on a height field answers out of the parts that all of them have. */
export class FieldWorld<Parts extends FieldWorldParts> {
  /**
   * Typed from `Parts`, as is `laser`, so a world that passes a narrower context gets that type
   * back without a cast.
   */
  readonly ctx: Parts['ctx'];
  readonly scene: Scene;
  readonly height: HeightAt;
  readonly physics: TerrainPhysics;
  readonly laser: Parts['laser'];
  readonly shotCamera: WorldShotCamera;
  /** Between `enter` and `leave`. */
  active = false;
  lastArcTime = 0;
  /** Of turret and gun, when the tank was last here. */
  protected savedAim: { ty: number; elev: number } | undefined;

  constructor(readonly parts: Parts) {
    const { ctx, scene, height, physics, laser, rounds } = parts;
    this.ctx = ctx;
    this.scene = scene;
    this.height = height;
    this.physics = physics;
    this.laser = laser;
    // The camera that the rounds made for themselves: it reads their list, so a second one made
    // here would follow nothing.
    this.shotCamera = rounds.camera;
  }

  get cameraReady(): boolean {
    return this.parts.tankCamera.ready;
  }

  /**
   * Held in the tank camera alone; a copy here could disagree with it.
   */
  set cameraReady(ready: boolean) {
    this.parts.tankCamera.ready = ready;
  }

  get inspection(): FixedCamera | null {
    return this.parts.tankCamera.inspection;
  }

  set inspection(camera: FixedCamera | null) {
    this.parts.tankCamera.inspection = camera;
  }

  cycleCamera(): void {
    this.parts.tankCamera.cycle();
  }

  combatHitFeedback(hit: TankHitResult): void {
    showHitFeedback(this.parts.feedback, hit);
  }

  syncTank(): void {
    this.parts.driver.syncTank();
  }
}
