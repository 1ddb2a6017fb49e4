import { type PerspectiveCamera, Vector3 } from 'three';
import { UP } from '../../../../math/axes';
import { aimDirection } from '../../../../math/ballistics';
import type { GameRandom } from '../../../../math/random-streams';
import { eased } from '../../../../math/scalars';
import { aimTurret } from '../../../../models/tanks/aim-turret';
import { ROOT_OFFSET } from '../../../combat/tank/tank-chassis';
import type { ViewState } from '../../../contracts/control-state';
import type { GroundQueries } from '../../../contracts/ground-queries';
import type { PlayerRecord } from '../../../contracts/player-record';
import type { RunFlags } from '../../../contracts/run-state';
import type { CameraObstacles } from '../../../contracts/tank-physics';
import { SteadyArm } from '../../../rendering/cameras/steady-arm';
import type { FrameState } from '../frame-state';

interface ChaseCameraParts {
  camera: PerspectiveCamera;
  frame: FrameState;
  player: PlayerRecord;
  view: ViewState;
  run: RunFlags;
  physics: CameraObstacles;
  ground: Pick<GroundQueries, 'heightWithDeck' | 'terrainHeight'>;
  /** The height of the water over a place; that of the ground where it is dry. */
  waterLevel(x: number, z: number): number;
  /** The tank hangs under the helicopter. */
  isCarried(): boolean;
  random: GameRandom;
}

/** Behind the tank, by camera mode, m. */
const DISTANCES = [19, 13, 30];
/** Added for a carried tank, m: from straight behind, the helicopter's legs would hide what the gun points at. */
const CARRIED = { aside: 14, back: 10, gaze: 25 };
/** Where the precision view looks from, in the gun's own frame, m. */
const SIGHT = new Vector3(0, 0.35, 5.7);
/** Above ground and rail deck, m. */
const LOWEST = 0.35;
/** The camera follows a turret that lies so far under water, m. */
const DIVE = 1.2;
const GAZE = 38; // m
/** Swung aside, the camera looks at the tank itself. */
const NEAR_GAZE = 5; // m

const base = new Vector3();
const wanted = new Vector3();
const pivot = new Vector3();
const gaze = new Vector3();

/** Goes with the tank like something that has weight, and never into the ground or a wall. */
export class ChaseCamera {
  /** Before obstacles and shaking. */
  private readonly position = new Vector3();
  private readonly arm: SteadyArm;

  constructor(private readonly parts: ChaseCameraParts) {
    this.arm = new SteadyArm(parts.physics);
  }

  /** `tank` is the place of the chassis body as it is drawn. */
  update(dt: number, tank: Vector3): void {
    const { camera, frame, player, view, run, physics } = this.parts;
    const { position, arm } = this;
    const yaw = player.yaw + player.ty;
    base.copy(tank);
    base.y -= ROOT_OFFSET;
    aimTurret(player.t, yaw, player.elev);
    player.t.g.visible = !view.optics;
    pivot.copy(base);
    pivot.y += 3.4;
    const isCarried = !view.optics && this.parts.isCarried();
    this.findPlace(yaw, isCarried);
    const isCut = !frame.chaseCameraReady;
    frame.chaseCameraReady = true;
    if (isCut) arm.forget();
    arm.choose(pivot, wanted, dt);

    position.lerp(wanted, isCut ? 1 : eased(run.paused ? 4 : 11, dt));
    position.y = Math.max(position.y, this.floorAt(position, view.optics ? LOWEST : 1));
    arm.hold(pivot, camera.position.copy(position), dt);
    // The way round a corner leads through the wall; the place that it leads to is free.
    if (physics.cameraPointClear?.(camera.position) === false) {
      position.copy(wanted);
      arm.hold(pivot, camera.position.copy(position), dt);
    }

    aimDirection(yaw, player.elev, gaze).multiplyScalar(
      arm.isSwung ? NEAR_GAZE : GAZE + (isCarried ? CARRIED.gaze : 0),
    );
    gaze.add(pivot);
    frame.cameraLookTarget.lerp(gaze, isCut ? 1 : eased(14, dt));
    this.shake(dt);
    // A hard shake or a bump before the tank must not show the map from below.
    camera.position.y = Math.max(camera.position.y, this.floorAt(camera.position, LOWEST));
  }

  private findPlace(yaw: number, isCarried: boolean): void {
    const { player, view } = this.parts;
    if (view.optics) {
      const { pivot: gun } = player.t;
      gun.updateWorldMatrix(true, false);
      gun.localToWorld(wanted.copy(SIGHT));
    } else {
      const distance = DISTANCES[view.cameraMode] ?? DISTANCES[0]!;
      wanted.set(0, 7 + 7 * player.elev, -distance);
      if (isCarried) wanted.set(-CARRIED.aside, wanted.y, wanted.z - CARRIED.back);
      wanted.applyAxisAngle(UP, yaw).add(base);
      this.dive();
    }
    wanted.y = Math.max(wanted.y, this.floorAt(wanted, view.optics ? LOWEST : 2.6));
  }

  /** Skimming the water over a sunken tank, the camera would show nothing but the sky's glare on it. */
  private dive(): void {
    const level = this.parts.waterLevel(pivot.x, pivot.z);
    if (pivot.y < level - DIVE) wanted.y = Math.min(wanted.y, level - DIVE);
  }

  /** A bridge is no floor for a camera that belongs under it: the deck would come between it and the tank. */
  private floorAt({ x, z }: Vector3, clearance: number): number {
    const { ground } = this.parts;
    const deck = ground.heightWithDeck(x, z);
    return (pivot.y < deck ? ground.terrainHeight(x, z) : deck) + clearance;
  }

  private shake(dt: number): void {
    const { camera, view, random } = this.parts;
    if (view.shake <= 0.001) return;
    const { shake } = view;
    camera.position.x += random.range(-shake, shake);
    camera.position.y += random.range(-shake, shake);
    camera.position.z += random.range(-shake, shake);
    view.shake *= Math.exp(-5 * dt);
  }
}
