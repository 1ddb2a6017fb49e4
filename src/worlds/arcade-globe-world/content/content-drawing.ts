/*
 * Sorts the content's entities into trees, props and buildings, hands them to the shared scenery
 * and footings, and then updates both in each prepared frame. Distances are looked at only now and
 * then, to decide which entities show their models and small parts. The views must be given to
 * trees and props after the scenery has been made, since it owns them.
 */
import type { PerspectiveCamera } from 'three';
import { QualityPresets } from '../../../catalogues/quality-levels';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import { type DebrisPool, isBuilding, NatureProp } from '../../../engine/library';
import { GlobeTree } from '../actors/globe-tree';
import { GlobeScenery } from '../environment/globe-scenery';
import type { ContentView, GlobeHost } from '../world/collaborators';
import { Footings } from './footings';

/** A house is drawn part by part up to here, m. */
const HOUSE_RANGE = 160;
/** Frames between two looks at how far things are. */
const STRIDE = 6;

/** Draws what stands still in batches, and leaves out the small parts of whatever is far. */
export class ContentDrawing {
  readonly scenery: GlobeScenery;
  readonly footings: Footings;
  private frames = 0;
  private wasOverview = false;

  constructor(
    private readonly host: GlobeHost,
    private readonly entities: readonly GameEntity[],
    debris: DebrisPool,
  ) {
    const { scene, surface, environment } = host;
    // These lists are taken once. An entity added to `entities` later gets its details switched,
    // but is in none of the batches.
    const trees = entities.filter((entity) => entity instanceof GlobeTree);
    const props = entities.filter((entity) => entity instanceof NatureProp);
    const buildings = entities.filter(isBuilding);
    this.footings = new Footings(surface, buildings);
    this.scenery = new GlobeScenery({ scene, surface, environment, trees, props, buildings, debris });
    for (const tree of trees) tree.view = this.scenery.forestView;
    for (const prop of props) prop.sharedView = this.scenery.sourcePropView;
  }

  prepare(camera: PerspectiveCamera, view: ContentView): void {
    const { overview } = view;
    // Runs on frames 0, 6, 12 and so on, and at once when the overview opens or closes, so that
    // houses don't keep the wrong form for some frames.
    if (this.frames++ % STRIDE === 0 || overview !== this.wasOverview) this.showDetails(camera, overview);
    this.wasOverview = overview;
    this.footings.update();
    this.scenery.update({ camera, ...view });
  }

  private showDetails({ position }: PerspectiveCamera, overview: boolean): void {
    const { modelRange, finest } = QualityPresets[this.host.ctx.quality()];
    for (const entity of this.entities) {
      if (!entity.alive || entity.kind === 'nature-prop') continue;
      const distance = entity.pos.distanceTo(position);
      // In the overview a house loses its detail at any distance; other kinds go by the model
      // range of the present quality.
      entity.setDetail?.(entity.kind === 'house' ? !overview && distance < HOUSE_RANGE : distance < modelRange);
      entity.details?.visible(distance < modelRange);
      // Measured from the near edge: at 110 m with a radius of 10 m the limit is 100 times
      // `finest`. Inside the radius it turns negative.
      if (distance < modelRange) entity.details?.showDownTo(finest * (distance - entity.radius));
    }
  }
}
