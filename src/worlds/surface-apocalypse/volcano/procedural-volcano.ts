import { Group, Vector3 } from 'three';
import type { ApocalypseContext } from '../../../engine/contracts/worlds/apocalypse';
import { flatLength } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { isSpherical, putInFrame, type SummitFrame } from '../summit-frame';
import { flatFlight, radialFlight } from './cube-flight';
import { LavaCubes } from './lava-cubes';
import { createGlowMaterial, glowGrid } from './lava-glow';
import { createLavaMaterial } from './lava-material';
import { describePath, type LavaPath, traceLavaFlows } from './lava-paths';
import { flowGrid, LavaSheet, lakeGrid } from './lava-sheet';
import { Upheaval } from './upheaval';
import { planVolcano, type VolcanoPlan } from './volcano-plan';

const FIRST_CUBES = 20;
/** Of the fire that hides the ground's leap into its new shape, m. It hurts nobody. */
const OPENING_BLAST = 100;
/** s */
const CUBE_INTERVAL = 0.13;
const REPROJECT_INTERVAL = 0.25;
/** No channel moves ground this far beyond the cone, m. */
const FOOT = 46;
/** It burns within `reach` of the site, up to `height` over the lava, where that is deeper than `depth`; m. */
const BURN = { perSecond: 22, reach: 34, height: 3, depth: 0.1 };

/** The summit as a volcano: a crater with a lake, flows down the flanks, and a spray of glowing cubes. */
export class ProceduralVolcano {
  readonly plan: VolcanoPlan;
  readonly root = new Group();
  readonly cubes: LavaCubes;
  readonly lake: LavaSheet;
  readonly flows: LavaSheet;
  readonly glow: LavaSheet;
  time = 0;
  active = false;
  edit?: ReturnType<ApocalypseContext['sculptVolcano']>;
  paths?: LavaPath[];
  /** Seconds since the last cube, and since the lava last took the ground. */
  private nextEmission = 0;
  private reprojectTime = 0;

  constructor(
    private readonly ctx: ApocalypseContext,
    site: Point3,
    private readonly frame: SummitFrame,
  ) {
    const plan = planVolcano(ctx.seed, site);
    this.plan = plan;
    this.cubes = new LavaCubes(plan, frame, isSpherical(ctx) ? radialFlight(frame) : flatFlight(frame.height));
    this.lake = new LavaSheet(createLavaMaterial(true, plan), frame);
    this.flows = new LavaSheet(createLavaMaterial(false, plan), frame);
    this.glow = new LavaSheet(createGlowMaterial(), frame);
    this.root.name = 'procedural-volcano';
    putInFrame(this.root, frame);
    ctx.scene.add(this.root.add(this.cubes.cubeMesh, this.lake.mesh, this.flows.mesh, this.glow.mesh));
  }

  /** Opens the summit, once. */
  activate(): void {
    if (this.active) return;
    this.active = true;
    const { ctx, plan, frame } = this;
    const summit = frame.frameToWorld(new Vector3().copy(plan.site));
    const upheaval = new Upheaval(frame.ground, summit, plan.radius + FOOT, ctx.targets());
    this.edit = ctx.sculptVolcano(plan);
    upheaval.shakeDown();
    this.paths = traceLavaFlows(plan, frame.height);
    this.lake.pour(lakeGrid(plan));
    this.flows.pour(flowGrid(plan, this.paths));
    this.glow.pour(glowGrid(plan, this.paths));
    ctx.plumes.blast(summit, OPENING_BLAST);
    for (let cube = 0; cube < FIRST_CUBES; cube++) this.cubes.emitCube();
  }

  /** Without `emit` it throws nothing and burns nobody. */
  update(dt: number, emit = true): void {
    this.time += dt;
    if (!this.active) return;
    const { lake, flows, glow, cubes } = this;
    lake.setTime(this.time);
    flows.setTime(this.time);
    glow.setTime(this.time);
    this.reprojectTime += dt;
    if (this.reprojectTime >= REPROJECT_INTERVAL) {
      this.reprojectTime %= REPROJECT_INTERVAL;
      const hasLakeMoved = lake.reproject();
      if (flows.reproject() || hasLakeMoved) glow.reproject();
    }
    if (emit) {
      for (this.nextEmission += dt; this.nextEmission >= CUBE_INTERVAL; this.nextEmission -= CUBE_INTERVAL)
        cubes.emitCube();
    }
    cubes.update(dt);
    if (emit && this.isInLava(this.ctx.player())) this.ctx.damagePlayer(BURN.perSecond * dt, 'ЛАВА В ЖЕРЛЕ');
  }

  snapshot() {
    const { active, time, edit, cubes } = this;
    const { seed, radius, rimRadius, lavaLevel, site } = this.plan;
    return {
      ...{ active, seed, radius, rimRadius, lavaLevel, time, edit },
      flows: this.paths?.map(describePath),
      cubes: cubes.live.length,
      emitted: cubes.emitted,
      landed: cubes.landed,
      cubeDrawCalls: 1,
      bodyBudget: 0,
      site: { ...site },
    };
  }

  private isInLava(point: Vector3): boolean {
    const { site, lavaLevel } = this.plan;
    const { x, y, z } = this.frame.worldToChart(point);
    if (flatLength(x - site.x, z - site.z) >= BURN.reach || y >= lavaLevel + BURN.height) return false;
    return this.frame.height(x, z) < lavaLevel - BURN.depth;
  }
}
