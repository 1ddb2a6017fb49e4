import type { PerspectiveCamera, Vector3 } from 'three';
import type { SceneRenderer } from '../../../engine/contracts/engine-host';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import type { TankHitResult } from '../../../engine/contracts/tank-hit';
import type { CellPlanetContext } from '../../../engine/contracts/world-context';
import type { FixedCamera } from '../../../engine/contracts/worlds/further-world';
import type { PlanetLayer } from '../../../engine/contracts/worlds/planet-layer';
import type { WorldSight } from '../../../engine/contracts/worlds/spherical-world';
import type { StepStages } from '../../../engine/library';
import type { Point3, Triple } from '../../../math/vectors';
import { type HitWorld, showHitFeedback } from '../../world-combat-feedback';
import { isPositive } from '../surface/planet-clock';
import { buildPlanet, type CellPlanet, type PlanetConfiguration } from './build-planet';
import { livingEnemies } from './hud/read-panel';
import { destructionState } from './inspection/destruction-state';
import { type CellPlanetState, planetState } from './inspection/planet-state';
import { deckSupport, devourerSupport } from './inspection/threat-support';
import { trackSupport } from './inspection/track-support';
import { FIRST_AIM } from './planet-driver';
import { planetStep } from './planet-step';
import { warmUp } from './view/warm-up';

/** A living cell to drive round, whose gravity pulls towards its centre. */
export class CellPlanetWorld implements PlanetLayer {
  readonly planet: CellPlanet;
  readonly stages: StepStages;
  private readonly hitWorld: HitWorld;
  private savedAim = FIRST_AIM;
  private rehearsals: (() => void)[] = [];
  private destroyed = false;

  constructor(
    readonly ctx: CellPlanetContext,
    configuration?: PlanetConfiguration,
  ) {
    const planet = buildPlanet(ctx, configuration);
    const { player, scene, physics, effects } = planet;
    this.planet = planet;
    this.hitWorld = {
      player,
      scene,
      physics,
      combatFx: effects,
      moduleFX: planet.mist.fx,
      blast: (point, options) => planet.blasts.blast(point, options),
    };
    this.stages = planetStep(planet, this.hitWorld);
  }

  get scene() {
    return this.planet.scene;
  }

  get radius() {
    return this.planet.terrain.radius;
  }

  get physics() {
    return this.planet.physics;
  }

  get performanceProfile() {
    return this.planet.performanceProfile;
  }

  get soil() {
    return this.planet.driver.soil;
  }

  get combatFx() {
    return this.planet.effects;
  }

  get sky() {
    return this.planet.sky;
  }

  get laser() {
    return this.planet.laser;
  }

  get preview() {
    return this.planet.gunnery.preview.preview;
  }

  get shotCamera() {
    return this.planet.cameras.shotCamera;
  }

  get atlas() {
    return this.planet.cameras.atlas;
  }

  get cameraLook() {
    return this.planet.cameras.director.look;
  }

  get enemies() {
    return this.planet.enemies;
  }

  get raiders() {
    return this.planet.raiders;
  }

  get traffic() {
    return this.planet.traffic;
  }

  get inspection(): FixedCamera | null {
    return this.planet.cameras.director.inspection;
  }

  set inspection(view: FixedCamera | null) {
    this.planet.cameras.director.inspection = view;
  }

  async warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<void> {
    this.rehearsals = await warmUp(this.planet, renderer, camera);
  }

  /** The tank is where it was built or left, and aims as it did. */
  enter(): boolean {
    const { ctx, planet } = this;
    const { g } = ctx.player.t;
    planet.clock.active = true;
    planet.scene.add(g);
    g.visible = true;
    g.scale.setScalar(1);
    Object.assign(ctx.player, this.savedAim);
    planet.driver.jumped();
    planet.cameras.chase.ready = false;
    ctx.resetControls();
    planet.hud.showPanels();
    ctx.onEnter(this);
    ctx.slots.keys = { KeyO: () => this.presetOrbit(), KeyE: () => this.interact() };
    this.updateHud();
    return true;
  }

  /** Everything stays as it is until the next entry. */
  leave(): void {
    const { planet } = this;
    const { ty, elev } = planet.player;
    this.letGo('world-left', 'inactive');
    this.ctx.slots.keys = undefined;
    planet.clock.active = false;
    planet.cameras.director.stopFollowing('world-left');
    planet.cameras.atlasMode.action('exit');
    this.savedAim = { ty, elev };
  }

  step(dt: number): void {
    if (this.planet.clock.isRunning && isPositive(dt)) this.stages.step(dt);
  }

  render(renderer: SceneRenderer, camera: PerspectiveCamera, lag = 0): void {
    this.planet.frame.draw(renderer, camera, lag);
    this.planet.hud.write(camera);
    this.rehearsals.shift()?.();
  }

  /** For inspection: puts the tank down in a direction from the centre. */
  relocate(direction: Triple, forward: Triple | null = null): boolean {
    const { planet } = this;
    if (!planet.driver.putDown(direction, forward)) return false;
    this.ctx.resetControls();
    planet.cameras.chase.ready = false;
    this.aimChanged();
    planet.bus.send({ type: 'debug-relocate' });
    return true;
  }

  /** Rights a tank that lies on its side or roof. */
  recover(): boolean {
    if (!this.ctx.player.alive) return false;
    const started = this.physics.recover();
    this.ctx.message(started ? 'ВЫРАВНИВАЕМ КОРПУС НАСТОЯЩЕЙ ТЯГОЙ.' : 'ОСТАНОВИСЬ ДЛЯ ВЫРАВНИВАНИЯ КОРПУСА.');
    return started;
  }

  combatHitFeedback(hit: TankHitResult): void {
    showHitFeedback(this.hitWorld, hit);
  }

  destroyPlayer(): void {
    if (this.destroyed) return;
    const { player, cameras, effects } = this.planet;
    this.destroyed = true;
    this.letGo('death', 'death');
    cameras.director.stopFollowing('player-dead');
    effects.fracture(player.t.g, { owner: 'player', origin: player.pos });
  }

  aimGun(): Vector3 {
    return this.planet.gunnery.gun.aimGun();
  }

  launch(heavy = false): ShotLaunch {
    return this.planet.gunnery.gun.launch(heavy);
  }

  fire(heavy = false): boolean {
    return this.planet.gunnery.fire(heavy);
  }

  presetOrbit(): boolean {
    return this.planet.gunnery.presetOrbit();
  }

  holdLaser(held: boolean): boolean {
    return this.laser.setHeld(held && !this.atlas.active);
  }

  aimAt(point: Triple | Point3): boolean {
    const isOnTarget = this.planet.gunnery.solver.aimAt(point);
    this.planet.gunnery.updatePrediction();
    return isOnTarget;
  }

  aimChanged(): void {
    this.planet.gunnery.preview.aimChanged();
  }

  sight(eye?: Vector3): WorldSight {
    return this.planet.gunnery.preview.sight(this.laser, eye);
  }

  cycleCamera(): void {
    this.planet.cameras.cycleCamera();
  }

  followChanged(on: boolean): void {
    this.planet.cameras.atlasMode.followChanged(on);
  }

  atlasAction(action: string, value?: unknown): boolean {
    return this.planet.cameras.atlasAction(action, value);
  }

  toggleAtlas(): boolean {
    return this.planet.cameras.atlasMode.toggle();
  }

  updateAtlasHud(): void {
    this.planet.hud.atlasPanel.refresh();
  }

  interact(action?: string) {
    return this.planet.hud.interact(action);
  }

  updateHud(): void {
    this.planet.hud.updateHud();
  }

  drawMini(context: CanvasRenderingContext2D, size = 186): void {
    this.planet.hud.minimap.draw(context, size);
  }

  speakers() {
    return this.planet.raiders.entities;
  }

  hidesSpeaker(from: Vector3, to: Vector3, speaker: object): boolean {
    const { physics, props } = this.planet;
    const blocker = props.contact(from, to);
    const isOwn = 'id' in speaker && [blocker?.targetId, blocker?.ownerId].includes(String(speaker.id));
    return Boolean((blocker && !isOwn) || physics.groundContact(from, to));
  }

  counts(): { enemies: number; debris: number } {
    return { enemies: livingEnemies(this.planet), debris: this.planet.effects.items.length };
  }

  state(): CellPlanetState {
    return planetState(this.planet);
  }

  support() {
    return trackSupport(this.planet);
  }

  devourerSupport() {
    return devourerSupport(this.planet);
  }

  deckSupport(carrierId?: string) {
    return deckSupport(this.planet, carrierId);
  }

  destructionState(options: { registry?: boolean } = {}) {
    return destructionState(this.planet, options);
  }

  /** Of drive and laser. */
  private letGo(driveReason: string, laserReason: string): void {
    const { driver, hud, laser } = this.planet;
    driver.halt(driveReason);
    hud.laserButton.release();
    laser.cancel(laserReason);
  }
}
