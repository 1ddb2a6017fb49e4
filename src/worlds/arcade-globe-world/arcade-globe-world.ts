import type { PerspectiveCamera, Vector3 } from 'three';
import type { SceneRenderer } from '../../engine/contracts/engine-host';
import type { GlobeContext } from '../../engine/contracts/world-context';
import type { GlobeLayer } from '../../engine/contracts/worlds/globe-layer';
import type { StepStages } from '../../engine/library';
import { SphereWorld } from '../planet-trajectory';
import { buildBattle } from './battle/build-battle';
import { buildGlobe, type Globe } from './build-globe';
import { globeStep } from './globe-step';
import { livingEnemies } from './hud/globe-panel';
import type { BuildBattle } from './world/collaborators';
import { type GlobeWorldState, globeState } from './world/globe-state';
import { poultrySupport, tankSupport } from './world/support-readings';

/** s */
const LONGEST_STEP = 0.1;

/** The wide map, wrapped round a small planet. */
export class ArcadeGlobeWorld extends SphereWorld<Globe> implements GlobeLayer {
  readonly globe = this.parts;
  readonly surface = this.globe.surface;
  readonly radius = this.globe.surface.radius;
  readonly combatRuntime = this.globe.combatRuntime;
  readonly combatFx = this.globe.combatRuntime.projectileFX;
  readonly weapons = this.globe.weapons;
  readonly content = this.globe.content;
  readonly activities = this.globe.activities;
  readonly replay = this.globe.replay.recorder;
  readonly ready: Promise<this> = Promise.resolve(this);
  readonly stages: StepStages;

  constructor(ctx: GlobeContext, battle: BuildBattle = buildBattle) {
    if (!ctx.player?.t) throw new Error('ArcadeGlobeWorld requires the persistent loaded player rig');
    super(buildGlobe(ctx, battle, () => this.updatePrediction()));
    this.stages = globeStep(this.globe);
    ctx.slots.waves = this.globe.content;
    ctx.slots.story = this.globe.activities;
  }

  get airlift() {
    return this.globe.combatRuntime.airlift ?? null;
  }

  enter(): boolean {
    const { ctx } = this;
    const { status, hud } = this.globe;
    if (status.disposed) throw new Error('Cannot enter a disposed arcade globe');
    status.active = true;
    this.takeTankIn();
    ctx.onEnter(this);
    Object.assign(ctx.slots, { replay: this.globe.replay, events: this.globe.combatRuntime });
    hud.showPanels();
    this.updateHud();
    return true;
  }

  /** Everything stays as it is until the next entry. */
  leave(): void {
    const { status, player, replay, gunnery, driver, cameras } = this.globe;
    replay.close();
    Object.assign(this.ctx.slots, { replay: undefined, events: undefined });
    status.active = false;
    gunnery.preview.dropJob();
    this.dropLaser('inactive');
    cameras.director.stopFollowing('world-left');
    this.savedAim = { ty: player.ty, elev: player.elev };
    driver.halt('world-left');
    cameras.atlasMode.action('exit');
  }

  step(dt: number): void {
    const { status, replay } = this.globe;
    if (!status.active || replay.active || this.ctx.paused() || !(dt > 0 && Number.isFinite(dt))) return;
    this.stages.step(Math.min(dt, LONGEST_STEP));
  }

  render(renderer: SceneRenderer, camera: PerspectiveCamera, lag = 0): void {
    const { status, replay, frame, hud } = this.globe;
    if (status.disposed) return;
    if (replay.active) replay.draw(renderer, camera);
    else frame.draw(renderer, camera, lag);
    hud.write();
  }

  /** Rights a tank that lies on its side or roof. */
  recover(): boolean {
    const { player, replay, physics } = this.globe;
    if (!player.alive || replay.active || this.airlift?.active) return false;
    const started = physics.recover();
    this.ctx.message(started ? 'ВЫРАВНИВАЕМ КОРПУС ТЯГОЙ' : 'СНИЗЬ СКОРОСТЬ ДЛЯ ВЫРАВНИВАНИЯ');
    return started;
  }

  /** The world steps on: rounds land, and the replay records the aftermath. */
  destroyPlayer(): void {
    const { wreck, driver, replay, cameras } = this.globe;
    if (wreck.record) return;
    // From orbit he would see neither his end nor its message.
    if (cameras.atlas.active) cameras.atlasMode.action('exit');
    driver.halt('death');
    replay.markDeath();
    this.dropLaser('death');
    cameras.director.stopFollowing('death');
    wreck.destroyGlobeVehicle();
  }

  fire(heavy = false): boolean {
    const { cameras, replay, weapons } = this.globe;
    if (cameras.atlas.active || replay.active || !weapons.fire(heavy)) return false;
    cameras.shotFired();
    this.aimChanged();
    return true;
  }

  holdLaser(held: boolean): boolean {
    return !this.globe.replay.active && this.globe.laser.setHeld(held);
  }

  cycleCamera(): string | number | boolean {
    return this.globe.cameras.cycleCamera();
  }

  atlasAction(action: string, value?: unknown): boolean {
    return this.globe.cameras.atlasMode.action(action, value);
  }

  updateHud(): void {
    this.globe.hud.write();
    this.globe.hud.report();
  }

  speakers() {
    return this.globe.content.enemies;
  }

  hidesSpeaker(from: Vector3, to: Vector3, speaker: object): boolean {
    return Boolean(this.globe.combatRuntime.contact(from, to, { ignoreEntity: speaker }));
  }

  counts(): { enemies: number; debris: number } {
    const { content, combatRuntime } = this.globe;
    return { enemies: livingEnemies(content), debris: combatRuntime.fragmentPool.items.length };
  }

  state(): GlobeWorldState {
    return globeState(this.globe);
  }

  support() {
    return { ...tankSupport(this.globe), birds: poultrySupport(this.globe, this.content.systems.coop?.flock) };
  }

  dispose(): void {
    const { globe } = this;
    if (globe.status.disposed) return;
    this.leave();
    globe.status.disposed = true;
    const { weapons, laser, content, combatRuntime, cameras, physics, gunnery, environment, surface } = globe;
    const parts = [
      weapons,
      laser,
      content,
      combatRuntime,
      cameras.atlas,
      physics,
      gunnery.preview,
      environment,
      surface,
    ];
    for (const part of parts) part.dispose();
    globe.hud.remove();
    globe.scene.clear();
  }

  private dropLaser(reason: string): void {
    this.globe.laser.setHeld(false);
    this.globe.laser.cancel(reason);
  }
}
