import type { PerspectiveCamera, Vector3 } from 'three';
import type { SceneRenderer } from '../../engine/contracts/engine-host';
import type { GameEntity } from '../../engine/contracts/game-entity';
import type { CellWorldContext } from '../../engine/contracts/world-context';
import type { CellLayer } from '../../engine/contracts/worlds/cell-layer';
import type { TestedShot } from '../../engine/library';
import { FieldWorld } from '../heightfield-kit';
import { buildCellWorld, type CellWorldParts } from './build-cell-world';
import { cellStages, SOIL } from './cell-step';
import { drawCellMinimap } from './hud/minimap';
import { GRID } from './layout';
import { supportState, worldState } from './world-state';

const WRECK_BURST = 12;

/** The flat cell world. It is kept for the page's life, so a second entry finds everything as it was left. */
export class CellWorld extends FieldWorld<CellWorldParts> implements CellLayer {
  readonly stages = cellStages(this.parts);
  readonly combatFx = this.parts.effects;
  readonly targets = this.parts.targets.list;
  readonly grid = GRID;
  readonly soil = SOIL;
  /** At first, straight ahead. */
  protected override savedAim = { ty: 0, elev: 0.12 };

  constructor(ctx: CellWorldContext) {
    super(buildCellWorld(ctx, () => this.active));
  }

  warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<void> {
    // A rocket wears every material that a round has.
    const round = this.ctx.supplies.roundModels.buildRoundModel('rocket', this.ctx.roundSkin);
    return this.parts.drawer.warmup(renderer, camera, [round]);
  }

  enter(): true {
    const { ctx } = this;
    const { driver, fold, hud } = this.parts;
    this.active = true;
    driver.bringInto(this.scene);
    driver.syncTank();
    Object.assign(ctx.player, this.savedAim);
    this.cameraReady = false;
    fold.noteEntry();
    ctx.resetControls();
    ctx.onEnter(this);
    hud.open();
    return true;
  }

  leave(): void {
    const { ty, elev } = this.ctx.player;
    this.shotCamera.stop();
    this.laser.cancel('world-left');
    this.active = false;
    this.savedAim = { ty, elev };
    this.parts.hud.close();
  }

  step(dt: number): void {
    if (this.active && !this.ctx.paused()) this.stages.step(dt);
  }

  render(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number): void {
    const { ctx, parts } = this;
    parts.drawer.draw(renderer, camera, lag, () => {
      parts.tankCamera.place(camera, lag);
      parts.view.prepare(camera, ctx.quality(), ctx.frameDelta(), parts.tankCamera.subject);
      ctx.renderAim();
    });
  }

  fire(heavy = false): boolean {
    return this.parts.progress.ownDna > 0 && this.parts.gun.pull(heavy);
  }

  recover(): boolean {
    return this.parts.fold.recover();
  }

  extract(): boolean {
    return this.parts.fold.extract();
  }

  destroyPlayer(): void {
    if (this.parts.wreck.blowUp()) this.parts.burst(this.ctx.player.pos, WRECK_BURST);
  }

  contact(from: Vector3, to: Vector3, shot: TestedShot = {}, list?: readonly GameEntity[]) {
    return this.parts.targets.contact(from, to, shot, list);
  }

  drawMini(context: CanvasRenderingContext2D, size: number): void {
    drawCellMinimap(context, size, this.parts);
  }

  missionState() {
    return this.parts.mission.missionState();
  }

  counts() {
    return { enemies: this.parts.progress.enemiesRemaining(), debris: this.parts.fragments.items.length };
  }

  support() {
    return supportState(this.parts);
  }

  state() {
    return worldState(this.parts);
  }
}
