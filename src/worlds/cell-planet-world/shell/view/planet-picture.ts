import { FogExp2, Mesh, type PerspectiveCamera, SphereGeometry, Vector3 } from 'three';
import type { SceneRenderer } from '../../../../engine/contracts/engine-host';
import { showTrackLinks } from '../../../../engine/library';
import { UP } from '../../../../math/axes';
import { CELL_PALETTE } from '../../../cell-creatures';
import { fragmentSamples } from '../../surface/fragments/shader-samples';
import type { CellPlanet } from '../cell-planet';
import { rehearseOrbits } from '../gunnery/orbital-sight';
import { createShotMarker } from '../gunnery/shot-look';
import { createShellMesh } from '../raiders/shell-look';
import { DaylightDress } from './daylight-dress';
import { LivingGround } from './ground-finish';

/** Per metre. */
const FOG = { ground: 1.1e-4, atlas: 3.5e-5 };

const up = new Vector3();

/** Draws one picture of the planet. */
export class PlanetPicture {
  private readonly fog = new FogExp2(CELL_PALETTE.fog, FOG.ground);
  /** Only the compact planet has it. */
  private readonly dress: DaylightDress | null;

  constructor(private readonly planet: CellPlanet) {
    const { scene, terrain, membrane } = planet;
    const { material } = membrane;
    this.dress =
      terrain.topography && material instanceof LivingGround
        ? new DaylightDress(planet, terrain.topography, material)
        : null;
    scene.fog = this.fog;
    planet.drawer.movers.addEach(planet.effects.visitMovers);
    planet.drawer.movers.addEach(planet.traffic.visitMovers);
    planet.drawer.movers.addEach(planet.raiders.visitMovers);
    planet.drawer.movers.addEach(planet.fauna.visitMovers);
    planet.drawer.movers.addEach(planet.fallingCells.visitMovers);
    planet.drawer.movers.add(planet.devourer.softRoot);
  }

  warmup(renderer: SceneRenderer, camera: PerspectiveCamera): void {
    const { ctx, player, drawer, lightRig, interactables } = this.planet;
    const { enemies, raiders, activities, fauna, biostructures, pumps, traffic, devourer } = this.planet;
    const creatures = [...enemies.entities, ...raiders.entities.slice(-2)].map(({ g }) => g);
    const frontier = [activities.kit.root, biostructures.root, ...fauna.sampleModels()];
    const threats = [pumps.root, traffic.root, devourer.root];
    // A ball has no seams, and is cut.
    this.planet.effects.rehearse([player.t.g, new Mesh(new SphereGeometry())]);
    rehearseOrbits(this.planet);
    // They are all made of the same.
    const cells = this.planet.neighbours.slice(0, 1).map(({ group }) => group);
    const samples = [
      ctx.supplies.roundModels.buildRoundModel(ctx.ammo(), ctx.roundSkin),
      createShotMarker(),
      createShellMesh(),
      ...fauna.sampleModels(),
      ...fragmentSamples([
        player.t.g,
        ...creatures,
        ...frontier,
        ...threats,
        ...cells,
        ...interactables.sampleModels(),
      ]),
    ];
    lightRig.sun.castShadow = ctx.quality() > 0;
    drawer.warmup(renderer, camera, samples);
    // The atlas has a light of its own and no shadows: every program once more.
    lightRig.sun.castShadow = false;
    this.planet.cameras.atlas.warmUp(() => drawer.warmup(renderer, camera, samples));
  }

  draw(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number): void {
    const { ctx, drawer } = this.planet;
    drawer.draw(renderer, camera, lag, () => this.prepare(camera, lag));
    ctx.renderAim();
  }

  private prepare(camera: PerspectiveCamera, lag: number): void {
    const { ctx, player, drawer, cameras, ground, globalArt } = this.planet;
    cameras.place(camera, lag);
    // For this picture only: shells pass through a hidden tank.
    if (cameras.isSighting) drawer.hide(player.t.g);
    showTrackLinks(player.t, ctx.tracks(), ctx.quality() > 0);
    globalArt.setQuality(ctx.quality());
    this.planet.mist.fx.quality = ctx.quality();
    ground.follow(cameras.chase.frame);
    const focus = cameras.isOverview ? cameras.director.look : player.t.g.position;
    this.light(camera, focus);
    this.showLand(camera, lag);
    this.dress?.update(camera, focus);
    this.showShots(camera, lag);
  }

  private light(camera: PerspectiveCamera, focus: Vector3): void {
    const { ctx, physics, cameras, lightRig, sky } = this.planet;
    const atlas = cameras.atlas.active;
    if (atlas || focus.lengthSq() === 0) lightRig.update(physics.center, UP);
    else lightRig.update(focus, physics.upAt(focus, up));
    lightRig.sun.castShadow = ctx.quality() > 0 && !atlas;
    sky.apply({ atlas, up: physics.upAt(camera.position, up) });
    this.fog.density = atlas ? FOG.atlas : FOG.ground;
  }

  private showLand(camera: PerspectiveCamera, lag: number): void {
    const { cameras, landscape, planetNature, renderChunks, drawer, circulation } = this.planet;
    landscape.setOverview(cameras.isOverview);
    planetNature?.update();
    renderChunks.update(camera);
    const { view } = drawer.frustaOf(camera);
    circulation.pose(lag, (bounds) => view.intersectsSphere(bounds) && !renderChunks.occluded(bounds, camera));
  }

  private showShots(camera: PerspectiveCamera, lag: number): void {
    const { ctx, player, clock, cameras, gunnery, laser } = this.planet;
    const showsArcs = ctx.showArc();
    const isFromOrbit = cameras.atlas.active;
    const isFollowing = cameras.director.following;
    gunnery.updatePrediction();
    gunnery.preview.line.visible =
      showsArcs && player.alive && !isFollowing && !isFromOrbit && laser.phase !== 'charging';
    const view = { eye: camera.position, clock, lag, showsArcs, isFromOrbit, isFollowing };
    for (const shot of gunnery.shots.list) shot.look.present(shot, view);
  }
}
