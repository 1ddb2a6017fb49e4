import type { DirectionalLight, HemisphereLight, Object3D, PerspectiveCamera, Scene, Vector3 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import type { GlobeContext } from '../../../engine/contracts/world-context';
import { setShadows } from '../../../engine/library';
import { WideView } from '../../../models/kit/wide-view';
import type { GlobeSurface } from '../ground/globe-surface';
import type { TerrainEdit } from '../ground/terrain-edits';
import { Air, type Medium } from './air';
import { createAtmosphere } from './atmosphere';
import { Daylight, type DaylightOptions, PLAY_SUN } from './daylight';
import { DrawnGround, type Sight } from './drawn-ground';
import { globeGroundMaterial } from './ground-material';
import { Horizon } from './horizon';
import { LandLook } from './land-look';
import { OrbitLook } from './orbit/orbit-look';
import { Sea, type WaterDrain } from './sea';
import { SkyDome } from './sky-dome';
import { SkyUpFrame } from './sky-up-frame';

type EnvironmentContext = Pick<
  GlobeContext,
  'environment' | 'environmentIntensity' | 'surfaceTexture' | 'mobileDevice' | 'quality'
> &
  Partial<Pick<GlobeContext, 'skyTexture'>>;

/** One frame, once its camera is final. */
interface EnvironmentView {
  camera: PerspectiveCamera;
  /** What the sun shines on: the player, or whatever the camera looks at in his place. */
  focus: Vector3;
  /** What the atlas looks at. */
  lookedAt?: Vector3;
  /** The player's tank as it is drawn. */
  tank: Object3D;
  atlas: boolean;
  /** Of any steady clock: it moves wind and waves. */
  seconds: number;
}

/** Ground, sea, sky and light in the scene of a replay. */
export interface ReplayScenery {
  readonly sun: DirectionalLight;
  update(camera: PerspectiveCamera, focus: Vector3): void;
  dispose(): void;
}

/** An eye no higher over the sea would see dry land before the nearest water that is drawn, m. */
const WATERLINE = 0.3;
const PLAY_LIGHT = { ambient: 0.65, stand: PLAY_SUN };
const REPLAY_LIGHT = { ambient: 0.85, stand: { up: 100, right: -65, forward: 0 } };

/** All of the globe that is only seen: its ground's mesh and grass, sea, air, sky and light. */
export class GlobeEnvironment {
  readonly look: LandLook;
  readonly orbit: OrbitLook;
  readonly horizon: Horizon;
  readonly quality: { readonly level: QualityLevel };
  readonly groundMesh: DrawnGround['mesh'];
  readonly waterMesh: Sea['mesh'];
  readonly waterDrainUniforms: Sea['drainUniforms'];
  readonly atmosphere: ReturnType<typeof createAtmosphere>;
  readonly hemi: HemisphereLight;
  readonly sun: DirectionalLight;
  /** Only with a picture of the sky. */
  readonly skyFrame: SkyUpFrame | undefined;
  readonly skyDome: SkyDome['mesh'] | undefined;
  private readonly view = new WideView();
  private readonly scene: Scene;
  private readonly surface: GlobeSurface;
  private readonly ctx: EnvironmentContext;
  private readonly ground: DrawnGround;
  private readonly sea: Sea;
  private readonly sky: SkyDome | undefined;
  private readonly daylight: Daylight;
  private readonly air: Air;

  constructor({ scene, surface, ctx }: { scene: Scene; surface: GlobeSurface; ctx: EnvironmentContext }) {
    this.scene = scene;
    this.surface = surface;
    this.ctx = ctx;
    this.quality = {
      get level() {
        return ctx.quality();
      },
    };
    this.horizon = new Horizon(surface);
    this.look = new LandLook(scene, surface, ctx.surfaceTexture, this.quality);
    this.sea = new Sea(surface, this.look.water, this.look.space);
    const material = globeGroundMaterial(this.look, this.sea.test);
    this.ground = new DrawnGround(surface.geometry(), material, surface.center, this.isInSight);
    this.daylight = this.light(scene, PLAY_LIGHT);
    this.air = new Air(scene);
    this.atmosphere = createAtmosphere(surface);
    this.orbit = new OrbitLook(surface, this.daylight.toSun);
    this.sky = ctx.skyTexture && new SkyDome(ctx.skyTexture, surface);
    this.skyFrame = this.sky && new SkyUpFrame({ center: surface.center });
    this.skyDome = this.sky?.mesh;
    this.groundMesh = this.ground.mesh;
    this.waterMesh = this.sea.mesh;
    this.waterDrainUniforms = this.sea.drainUniforms;
    this.hemi = this.daylight.hemi;
    this.sun = this.daylight.sun;
    scene.add(this.groundMesh, this.waterMesh, this.atmosphere, this.orbit.root);
    if (this.skyDome) scene.add(this.skyDome);
    // The shaders may be compiled before the first frame.
    this.ground.update(ctx.quality());
    this.daylight.follow(surface.spawnSite.point());
  }

  /** After the surface has brought the ground's mesh in step with the edit. */
  terrainChanged(edit: TerrainEdit): void {
    this.look.terrainChanged(edit);
    if (edit.kind === 'volcano') this.ground.measure();
  }

  setWaterDrain(drain: WaterDrain): void {
    this.sea.drain = drain;
  }

  update({ camera, focus, lookedAt = focus, tank, atlas, seconds }: EnvironmentView): void {
    const { daylight, sky, skyFrame, look } = this;
    const eye = camera.position;
    const medium = atlas ? 'space' : this.mediumAt(eye, focus);
    daylight.follow(focus);
    setShadows(daylight.sun, this.ctx.quality() > 0, atlas);
    if (sky && skyFrame) {
      sky.mesh.visible = medium === 'air';
      sky.surround(sky.mesh, eye, skyFrame.update(focus, { frozen: atlas }), daylight.toSun);
    }
    this.sea.update(tank.position);
    this.air.become(medium, eye.distanceTo(this.surface.center) - this.surface.radius);
    this.atmosphere.visible = medium !== 'water';
    this.orbit.update(atlas, seconds);
    look.meadow.mesh.visible = this.lookFrom(camera);
    look.animate(seconds, tank);
    look.growUndergrowth(this.scene, camera, atlas ? lookedAt : focus);
  }

  /** Its copies share everything with the live scene, so nothing is built or compiled. */
  replayScenery(scene: Scene): ReplayScenery {
    const daylight = this.light(scene, REPLAY_LIGHT);
    const air = new Air(scene);
    const meadow = this.look.meadow.mesh.clone();
    const dome = this.skyDome?.clone();
    scene.add(this.groundMesh.clone(), this.waterMesh.clone(), meadow);
    if (dome) scene.add(Object.assign(dome, { name: 'arcade-globe-replay-sky' }));
    return {
      sun: daylight.sun,
      update: (camera, focus) => {
        const { position } = camera;
        const medium = this.mediumAt(position, focus);
        air.become(medium);
        daylight.follow(focus);
        if (dome) dome.visible = medium === 'air';
        if (dome) this.sky?.surround(dome, position, daylight.frame.quaternion, daylight.toSun);
        meadow.visible = this.lookFrom(camera);
        this.look.growUndergrowth(scene, camera, focus);
        this.look.meadow.liftHull();
      },
      dispose: () => daylight.sun.dispose(),
    };
  }

  dispose(): void {
    for (const mesh of [this.groundMesh, this.waterMesh, this.atmosphere, this.skyDome]) {
      mesh?.geometry.dispose();
      mesh?.material.dispose();
    }
    this.look.dispose();
    this.orbit.dispose();
    this.sun.dispose();
  }

  /** A hollow beside the sea counts as water while the subject lies in it: from below, the sea before it isn't drawn. */
  private mediumAt(eye: Vector3, subject: Vector3): Medium {
    const { surface } = this;
    const isLow = surface.center.distanceTo(eye) < surface.radius + WATERLINE;
    return isLow && (surface.waterDepthAt(eye) > 0 || surface.waterDepthAt(subject) > 0) ? 'water' : 'air';
  }

  /** Chooses the ground and grows the grass that a camera sees; false where it sees no grass. */
  private lookFrom(camera: PerspectiveCamera): boolean {
    this.horizon.lookFrom(camera.position);
    if (!this.view.holds(camera)) this.view.follow(camera);
    this.sea.show(this.isInSight);
    this.ground.update(this.ctx.quality());
    return this.look.growMeadow(camera);
  }

  private readonly isInSight: Sight = (point, reach, top) =>
    this.view.shows(point, reach) && !this.horizon.hides(point, reach, top);

  private light(scene: Scene, lamps: Omit<DaylightOptions, 'shadowSize'>): Daylight {
    const { ctx } = this;
    scene.environment = ctx.environment;
    scene.environmentIntensity = ctx.environmentIntensity;
    const daylight = new Daylight(scene, this.surface.center, { ...lamps, shadowSize: ctx.mobileDevice ? 1024 : 2048 });
    setShadows(daylight.sun, ctx.quality() > 0, false);
    return daylight;
  }
}
