import type { Object3D, PerspectiveCamera } from 'three';
import type { SceneRenderer } from '../../contracts/engine-host';
import type { WorldLayerState } from '../../contracts/korvant-game';
import type { FurtherLayer, LayerName } from '../../contracts/sub-world';
import type { FurtherWorld } from '../../contracts/worlds/further-world';
import type { HeightfieldWorld } from '../../contracts/worlds/heightfield-world';
import type { SphericalWorld } from '../../contracts/worlds/spherical-world';
import type { WorldsByLayer } from '../../contracts/worlds/worlds-by-layer';
import type { LoadingScreen } from './loading-screen';

type WorldLoader<Name extends FurtherLayer> = () => Promise<WorldsByLayer[Name]>;

/** Shown while a world loads. */
const NIGHT = 0x070b12;

/** Knows which world the player is in, and takes him from one to the next and back. */
export class WorldLayers {
  active: LayerName = 'surface';
  /** A world once loaded stays for the page's life. */
  private readonly worlds: Partial<WorldsByLayer> = {};
  /** Called after every fixed step that ran, in any world. */
  afterStep?: (dt: number) => void;
  /** While one plays, every world stands still. */
  isReplaying = (): boolean => false;
  /** Text of the last failed load. */
  private error?: string;
  /** Entries started so far: only the newest may finish. */
  private generation = 0;
  /** Where each world is left to. */
  private readonly returns: Record<FurtherLayer, LayerName> = {
    lower: 'surface',
    cell: 'surface',
    planet: 'surface',
    globe: 'surface',
  };
  private readonly steps: Record<FurtherLayer | 'surface', number> = {
    surface: 0,
    lower: 0,
    cell: 0,
    planet: 0,
    globe: 0,
  };

  constructor(
    private readonly surface: Object3D,
    private readonly loadingScreen?: Pick<LoadingScreen, 'show' | 'hide'>,
  ) {}

  get lower(): WorldsByLayer['lower'] | undefined {
    return this.worlds.lower;
  }

  get cell(): WorldsByLayer['cell'] | undefined {
    return this.worlds.cell;
  }

  get planet(): WorldsByLayer['planet'] | undefined {
    return this.worlds.planet;
  }

  get globe(): WorldsByLayer['globe'] | undefined {
    return this.worlds.globe;
  }

  /** The further world that the player is in. */
  get current(): FurtherWorld | undefined {
    return this.active === 'surface' || this.active === 'loading' ? undefined : this[this.active];
  }

  /** The spherical world that the player is in: it has a gun, cameras and a map of its own. */
  get spherical(): SphericalWorld | undefined {
    return this.at('planet') ?? this.at('globe');
  }

  get heightfield(): HeightfieldWorld | undefined {
    return this.at('cell') ?? this.at('lower');
  }

  /** That layer's world, while the player is in it. */
  at<Name extends FurtherLayer>(name: Name): WorldsByLayer[Name] | undefined {
    return this.active === name ? this.worlds[name] : undefined;
  }

  isAt(layer: LayerName): boolean {
    return this.active === layer;
  }

  get loadedWorlds(): FurtherWorld[] {
    return [this.lower, this.cell, this.planet, this.globe].filter((world) => world !== undefined);
  }

  enter(loader: WorldLoader<'lower'>): Promise<boolean> {
    return this.enterFrom(['surface', 'globe'], 'lower', loader);
  }

  enterCell(loader: WorldLoader<'cell'>): Promise<boolean> {
    return this.enterFrom(['surface', 'lower'], 'cell', loader);
  }

  enterPlanet(loader: WorldLoader<'planet'>): Promise<boolean> {
    return this.enterFrom(['surface', 'lower', 'cell'], 'planet', loader);
  }

  enterGlobe(loader: WorldLoader<'globe'>): Promise<boolean> {
    return this.enterFrom(['surface'], 'globe', loader);
  }

  /**
   * True once the layer is active, false when a newer entry took over. A world that is loaded already is entered before
   * the call returns, so that a fixed step that leads into it sees the new layer at once.
   */
  async enterLayer<Name extends FurtherLayer>(name: Name, loader: WorldLoader<Name>): Promise<boolean> {
    const previous = this.active;
    const previousWorld = this.current;
    let hasLeft = false;
    this.show('loading');
    this.error = undefined;
    const generation = ++this.generation;
    try {
      const world: WorldsByLayer[Name] = this.worlds[name] ?? (await this.load(name, loader));
      if (generation !== this.generation) return false;
      previousWorld?.leave({ suspend: true });
      hasLeft = true;
      // Stored first: a world that fails to open needs no second load.
      this.worlds[name] = world;
      world.enter();
      if (name !== 'globe') this.returns[name] = previous;
      this.active = name;
      return true;
    } catch (error) {
      if (generation !== this.generation) return false;
      this.error = error instanceof Error ? error.message : String(error);
      this.show(previous);
      if (hasLeft) previousWorld?.enter({ resume: true });
      throw error;
    }
  }

  /** Leaves the further world for where the player came from; false in the flat one. */
  leave(options?: { suspend?: boolean; transfer?: boolean }): boolean {
    if (this.active === 'surface' || this.active === 'loading') return false;
    const target = this.returns[this.active];
    this.current?.leave(options);
    this.show(target);
    this.current?.enter({ resume: true });
    return true;
  }

  /** One fixed step of the active world; a loading or replaying one stands still. */
  step(dt: number, surfaceStep: (dt: number) => void): void {
    if (this.active === 'loading' || this.isReplaying()) return;
    const world = this.current;
    this.steps[this.active]++;
    if (world) world.step(dt);
    else surfaceStep(dt);
    this.afterStep?.(dt);
  }

  render(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number, surfaceRender: () => void): void {
    if (this.active === 'surface') {
      surfaceRender();
    } else if (this.active === 'loading') {
      renderer.setClearColor(NIGHT, 1);
      renderer.clear();
    } else {
      this.current?.render(renderer, camera, lag);
    }
  }

  state(): WorldLayerState {
    const { steps } = this;
    return {
      active: this.active,
      surfaceVisible: this.surface.visible,
      lowerLoaded: this.lower !== undefined,
      cellLoaded: this.cell !== undefined,
      planetLoaded: this.planet !== undefined,
      globeLoaded: this.globe !== undefined,
      surfaceSteps: steps.surface,
      lowerSteps: steps.lower,
      cellSteps: steps.cell,
      planetSteps: steps.planet,
      globeSteps: steps.globe,
      error: this.error,
    };
  }

  private async enterFrom<Name extends FurtherLayer>(
    sources: LayerName[],
    name: Name,
    loader: WorldLoader<Name>,
  ): Promise<boolean> {
    return sources.includes(this.active) && this.enterLayer(name, loader);
  }

  private async load<Name extends FurtherLayer>(name: Name, loader: WorldLoader<Name>): Promise<WorldsByLayer[Name]> {
    this.loadingScreen?.show(name);
    try {
      return await loader();
    } finally {
      this.loadingScreen?.hide();
    }
  }

  private show(layer: LayerName): void {
    this.active = layer;
    this.surface.visible = layer === 'surface';
  }
}
