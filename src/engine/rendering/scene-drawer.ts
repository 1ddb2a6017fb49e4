import type { Body } from 'cannon-es';
import type { Camera, DirectionalLight, Object3D, Scene, Vector3 } from 'three';
import { emptyList } from '../../math/lists';
import type { TankPaint } from '../../models/tanks/tank-paint';
import type { SceneRenderer } from '../contracts/engine-host';
import type { PlayerRecord } from '../contracts/player-record';
import { BatchMaterials } from './batch-materials';
import { DrawnMovers } from './drawn-movers';
import { DrawnTank } from './drawn-tank';
import { freeGraphicsCopies } from './graphics-copies';
import { awaitLinks } from './program-links';
import { type BatcherState, SceneBatcher } from './scene-batcher';
import { ShaderWarmup } from './shader-warmup';
import { dropShadowColours, holdOnlyShadowMap } from './shadow-maps';
import { ViewFrusta } from './view-frusta';

interface SceneDrawerParts {
  scene: Scene;
  player: Pick<PlayerRecord, 't' | 'pos'>;
  /** The chassis, and the clock that goes on with every step. */
  physics: { readonly tank?: Body; readonly world: { readonly time: number } };
  tankPaint: Pick<TankPaint, 'allSkins'>;
  /** The light that throws the shadows. Without it, nothing throws one from outside the view. */
  sun?: DirectionalLight;
  /** Another world is drawn from now on: what this one can make again in a frame may go. */
  onLeft?: () => void;
}

/** Something that knows by itself how it looked `lag` seconds before the last step. */
export interface Posable {
  pose(lag: number): void;
  /** Puts back whatever the game reads. */
  release?(): void;
}

/** The world that each renderer drew last. */
const shownWorld = new WeakMap<SceneRenderer, SceneDrawer>();

/**
 * Draws a world's frames: poses things between two steps, hides, batches, renders, and gives the scene back as the
 * game had it, also after an error. It knows no up.
 */
export class SceneDrawer {
  readonly movers: DrawnMovers;
  private readonly frusta = new ViewFrusta();
  private readonly tank: DrawnTank;
  private readonly posables: Posable[];
  private readonly hidden: Object3D[] = [];
  private readonly batcher: SceneBatcher;
  private readonly shaders: ShaderWarmup;
  private awaitedSamples?: readonly Object3D[];
  /** Itself, or the drawer of the world whose copies it draws. */
  private world: SceneDrawer = this;

  constructor(
    private readonly parts: SceneDrawerParts,
    private readonly materials = new BatchMaterials(parts.tankPaint),
  ) {
    const { scene, player, physics, sun } = parts;
    this.tank = new DrawnTank(player, () => physics.tank);
    this.movers = new DrawnMovers(physics.world);
    this.posables = [this.tank, this.movers];
    this.batcher = new SceneBatcher(scene, materials, this.frusta);
    this.shaders = new ShaderWarmup(scene, this.batcher, sun);
  }

  /** Where the chassis is in this frame: what a camera has to follow. */
  get tankPosition(): Vector3 {
    return this.tank.position;
  }

  /** Posed after the tank and the movers, so that a cable finds both its ends in place. */
  addPosable(posable: Posable): void {
    this.posables.push(posable);
  }

  /** One frame. `prepare` runs while everything is posed: it places camera and sun, and hides what is in the way. */
  draw(renderer: SceneRenderer, camera: Camera, lag: number, prepare?: () => void): void {
    this.whilePosed(lag, () => {
      prepare?.();
      this.render(renderer, camera);
    });
  }

  /** For this frame only. */
  hide(node: Object3D): void {
    if (!node.visible) return;
    node.visible = false;
    this.hidden.push(node);
  }

  /** For those who cull by themselves, once camera and sun have their places. */
  frustaOf(camera: Camera): ViewFrusta {
    this.frusta.update(camera, this.parts.sun);
    return this.frusta;
  }

  /** The outer half of `draw`, for a frame that may end otherwise than with `render`. */
  whilePosed(lag: number, frame: () => void): void {
    const { posables, hidden } = this;
    let posed = 0;
    try {
      while (posed < posables.length) posables[posed++]!.pose(lag);
      frame();
    } finally {
      for (const node of hidden) node.visible = true;
      emptyList(hidden);
      while (posed > 0) posables[--posed]!.release?.();
    }
  }

  render(renderer: SceneRenderer, camera: Camera): void {
    this.takeOver(renderer);
    const samples = this.awaitedSamples;
    this.awaitedSamples = undefined;
    if (samples) this.sendAllShaders(renderer, camera, samples);
    this.takeShadowMap(renderer);
    this.shaders.followLights(renderer, camera);
    this.frustaOf(camera);
    try {
      this.batcher.gather();
      renderer.render(this.parts.scene, camera);
    } finally {
      this.batcher.release();
    }
    if (this.parts.sun) dropShadowColours(renderer, this.parts.sun.shadow);
  }

  /** For a world that is still growing: see `ShaderWarmup`. */
  sendShaders(renderer: SceneRenderer, camera: Camera, lampsToCome = 0): void {
    this.shaders.sendNew(renderer, camera, lampsToCome);
  }

  /**
   * Compiles the shaders of all that is in the scene, hidden or not, and of `samples`: one of each thing that comes
   * later (rounds, flashes, fragments). Call it with the scene's lights, fog and environment in place. The programs are
   * kept for the page's life. Resolves when the driver has linked them all, and lets the page live meanwhile.
   */
  async warmup(renderer: SceneRenderer, camera: Camera, samples?: readonly Object3D[]): Promise<void> {
    this.sendAllShaders(renderer, camera, samples);
    await awaitLinks(renderer);
    this.shaders.drawBackground(renderer, camera);
  }

  /** The first half of `warmup`, for whoever waits in another way. */
  sendAllShaders(renderer: SceneRenderer, camera: Camera, samples: readonly Object3D[] = []): void {
    this.takeShadowMap(renderer);
    this.shaders.run(renderer, camera, [this.parts.player.t.g, ...samples]);
  }

  /** `warmup` for what joins a world that is being played, and has no renderer at hand. */
  warmupWithNextFrame(samples: readonly Object3D[]): void {
    this.awaitedSamples = samples;
  }

  /** Batches a scene of copies, such as a replay's, with this one's materials: nothing is compiled for it. */
  forCopies(scene: Scene, sun?: DirectionalLight): Pick<SceneDrawer, 'render'> {
    const drawer = new SceneDrawer({ ...this.parts, scene, sun }, this.materials);
    drawer.world = this;
    return drawer;
  }

  state(): BatcherState {
    return this.batcher.state();
  }

  /** Worlds stay loaded, but only the one that is drawn takes room on the graphics card. */
  private takeOver(renderer: SceneRenderer): void {
    const last = shownWorld.get(renderer);
    if (last === this.world) return;
    shownWorld.set(renderer, this.world);
    if (!last) return;
    last.batcher.forgetAll();
    freeGraphicsCopies(last.parts.scene);
    last.parts.onLeft?.();
  }

  private takeShadowMap(renderer: SceneRenderer): void {
    const { sun } = this.parts;
    if (sun) holdOnlyShadowMap(renderer, sun.shadow);
  }
}
