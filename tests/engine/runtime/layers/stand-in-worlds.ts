import { BufferAttribute, BufferGeometry, Group, LineSegments, type PerspectiveCamera, Scene, Vector3 } from 'three';
import type { SceneRenderer } from '../../../../src/engine/contracts/engine-host';
import type { HelicopterCarrier } from '../../../../src/engine/contracts/sub-world';
import type { HeightfieldWorldContext } from '../../../../src/engine/contracts/world-context';
import type { CellLayer } from '../../../../src/engine/contracts/worlds/cell-layer';
import type { HeightfieldWorld } from '../../../../src/engine/contracts/worlds/heightfield-world';
import type { LowerLayer } from '../../../../src/engine/contracts/worlds/lower-layer';
import { createWorldLaser, SceneDrawer, StepStages, TankDriver, TerrainPhysics } from '../../../../src/engine/library';

const FIRM = { depth: 0, stalled: 0 };

/** Level ground with the tank on it: the least that the engine can live in. */
export class StandInWorld<Context extends HeightfieldWorldContext> implements HeightfieldWorld {
  readonly scene = new Scene();
  readonly grid = { width: 400, depth: 400 };
  readonly physics = new TerrainPhysics(new Float32Array(41 * 41), 40, 200, 10);
  readonly shotCamera = { drag() {}, zoom() {}, cycle() {}, state: () => ({}) };
  readonly combatFx = { state: () => ({}) };
  readonly soil: HeightfieldWorld['soil'];
  readonly laser;
  readonly stages: StepStages;
  inspection = null;
  lastArcTime = 0;
  cameraReady = false;
  warmups = 0;
  private readonly driver: TankDriver;
  private readonly drawer: SceneDrawer;

  constructor(
    readonly ctx: Context,
    soil: HeightfieldWorld['soil'],
  ) {
    const { scene, physics, height, targets } = this;
    const { player, supplies } = ctx;
    this.soil = soil;
    this.driver = new TankDriver(ctx, physics, { x: 0, y: 0, z: 0 });
    this.drawer = new SceneDrawer({ scene, player, physics, tankPaint: supplies.tankPaint });
    this.laser = createWorldLaser({ scene, player, ctx, height, targets, active: true });
    this.stages = new StepStages({
      drive: (dt) => this.driver.drive(ctx.drive(), FIRM, height, dt),
      physics: (dt) => void physics.step(dt),
      tank: () => this.syncTank(),
      laser: (dt) => {
        this.laser.setHeld(ctx.laserHeld());
        this.laser.update(dt);
      },
    });
  }

  enter(): void {
    this.driver.bringInto(this.scene);
    this.syncTank();
    this.ctx.onEnter(this);
  }

  step(dt: number): void {
    this.stages.step(dt);
  }

  render(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number): void {
    this.drawer.draw(renderer, camera, lag, () => this.ctx.renderAim());
  }

  warmup(renderer: SceneRenderer, camera: PerspectiveCamera): undefined {
    this.warmups++;
    this.drawer.warmup(renderer, camera);
  }

  syncTank = () => this.driver.syncTank();
  fire = (heavy: boolean) => this.ctx.launch(heavy);
  height = () => 0;
  targets = () => [];
  contact = () => undefined;
  recover = () => false;
  counts = () => ({ enemies: 0, debris: 0 });
  state = () => ({});
  support = () => ({});
  leave(): void {}
  destroyPlayer(): void {}
  cycleCamera(): void {}
  combatHitFeedback(): void {}
  drawMini(): void {}
}

/** Its depot is open, and lies where the tank arrives. */
export function asLower(world: HeightfieldWorld): LowerLayer {
  const place = new Vector3();
  const state = () => ({ phase: 'claimed', claimed: true });
  const cave: object = {
    layout: { seed: 1, dock: place },
    working: { claimed: true, origin: place, depot: place, gatePosition: place, state },
    expanse: { route: [place], surfaces: [] },
    creatures: [],
    mechanisms: [],
    furnaces: [],
    cooling: { state: () => ({ ready: false }) },
    flight: null,
    remaining: () => 3,
  };
  return Object.assign(world, cave) as LowerLayer;
}

export function asCell(world: HeightfieldWorld): CellLayer {
  return Object.assign(world, { missionState: () => ({}) }) as CellLayer;
}

export function plainHelicopter(): HelicopterCarrier {
  const lines = new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(24), 3));
  return { heli: new Group(), rotor: new Group(), tailRotor: new Group(), cables: new LineSegments(lines), heading: 0 };
}
