import type { PerspectiveCamera, Vector3 } from 'three';
import type { SceneRenderer } from '../../engine/contracts/engine-host';
import type { ShotLaunch } from '../../engine/contracts/sub-world';
import type { TankHitResult } from '../../engine/contracts/tank-hit';
import type { GlobeContext } from '../../engine/contracts/world-context';
import type { FixedCamera } from '../../engine/contracts/worlds/further-world';
import type { GlobeLayer } from '../../engine/contracts/worlds/globe-layer';
import type { WorldSight } from '../../engine/contracts/worlds/spherical-world';
import type { StepStages } from '../../engine/library';
import type { Point3, Triple } from '../../math/vectors';
import { showHitFeedback } from '../world-combat-feedback';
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
export class ArcadeGlobeWorld implements GlobeLayer {
  readonly ready: Promise<this> = Promise.resolve(this);
  readonly stages: StepStages;
  readonly globe: Globe;
  private savedAim: { ty: number; elev: number } | undefined;

  constructor(
    readonly ctx: GlobeContext,
    battle: BuildBattle = buildBattle,
  ) {
    if (!ctx.player?.t) throw new Error('ArcadeGlobeWorld requires the persistent loaded player rig');
    this.globe = buildGlobe(ctx, battle, () => this.updatePrediction());
    this.stages = globeStep(this.globe);
    ctx.slots.waves = this.globe.content;
    ctx.slots.story = this.globe.activities;
  }

  get scene() {
    return this.globe.scene;
  }

  get surface() {
    return this.globe.surface;
  }

  get radius() {
    return this.globe.surface.radius;
  }

  get physics() {
    return this.globe.physics;
  }

  get performanceProfile() {
    return this.globe.performanceProfile;
  }

  get soil() {
    return this.globe.driver.soil;
  }

  get combatRuntime() {
    return this.globe.combatRuntime;
  }

  get combatFx() {
    return this.globe.combatRuntime.projectileFX;
  }

  get airlift() {
    return this.globe.combatRuntime.airlift ?? null;
  }

  get weapons() {
    return this.globe.weapons;
  }

  get content() {
    return this.globe.content;
  }

  get activities() {
    return this.globe.activities;
  }

  get laser() {
    return this.globe.laser;
  }

  get preview() {
    return this.globe.gunnery.preview.preview;
  }

  get shotCamera() {
    return this.globe.cameras.shotCamera;
  }

  get atlas() {
    return this.globe.cameras.atlas;
  }

  get cameraLook() {
    return this.globe.cameras.director.look;
  }

  get replay() {
    return this.globe.replay.recorder;
  }

  get inspection(): FixedCamera | null {
    return this.globe.cameras.director.inspection;
  }

  set inspection(view: FixedCamera | null) {
    this.globe.cameras.director.inspection = view;
  }

  /** The tank stays where it was built or left. */
  enter(): boolean {
    const { ctx } = this;
    const { status, scene, driver, cameras, hud } = this.globe;
    if (status.disposed) throw new Error('Cannot enter a disposed arcade globe');
    status.active = true;
    const { g } = ctx.player.t;
    scene.add(g);
    g.visible = true;
    g.scale.setScalar(1);
    Object.assign(ctx.player, this.savedAim);
    driver.jumped();
    cameras.chase.ready = false;
    ctx.resetControls();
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

  combatHitFeedback(hit: TankHitResult): void {
    showHitFeedback(this.globe.hitWorld, hit);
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

  aimGun(): Vector3 {
    return this.globe.gunnery.gun.aimGun();
  }

  launch(heavy = false): ShotLaunch {
    return this.globe.gunnery.gun.launch(heavy);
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

  aimAt(point: Triple | Point3): boolean {
    const isOnTarget = this.globe.gunnery.solver.aimAt(point);
    this.updatePrediction();
    return isOnTarget;
  }

  aimChanged(): void {
    this.globe.gunnery.preview.aimChanged();
  }

  updatePrediction(): void {
    this.globe.gunnery.updatePrediction();
  }

  sight(eye?: Vector3): WorldSight {
    return this.globe.gunnery.preview.sight(this.globe.laser, eye);
  }

  cycleCamera(): string | number | boolean {
    return this.globe.cameras.cycleCamera();
  }

  followChanged(on: boolean): void {
    this.globe.cameras.atlasMode.followChanged(on);
  }

  atlasAction(action: string, value?: unknown): boolean {
    return this.globe.cameras.atlasMode.action(action, value);
  }

  toggleAtlas(): boolean {
    return this.globe.cameras.atlasMode.toggle();
  }

  updateAtlasHud(): void {
    this.globe.hud.atlasPanel.refresh();
  }

  updateHud(): void {
    this.globe.hud.write();
    this.globe.hud.report();
  }

  drawMini(context: CanvasRenderingContext2D, size = 140): void {
    this.globe.hud.minimap.draw(context, size);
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
