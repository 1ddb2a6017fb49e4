import { type Object3D, Sphere, Vector3 } from 'three';
import { type QualityPreset, QualityPresets } from '../../../../catalogues/quality-levels';
import { flatLength } from '../../../../math/scalars';
import { areCloserThan } from '../../../../math/vectors';
import { showDetailsWithin } from '../../../../models/details/detail-nodes';
import { showTrackLinks } from '../../../combat/tank/tank-upkeep';
import type { BattleRegistry } from '../../../contracts/battle-context';
import type { GameEntity } from '../../../contracts/game-entity';
import type { PlayerRecord } from '../../../contracts/player-record';
import { ViewFrusta } from '../../../rendering/view-frusta';
import type { QualitySetting } from '../quality-setting';
import type { SurfaceStage } from './surface-stage';

/** Trees or small props, drawn in batches. */
interface BatchedScenery {
  update(centre: Vector3, far: number, near: number, frusta: ViewFrusta): void;
}

interface SurfaceCullingParts {
  stage: Pick<SurfaceStage, 'scene' | 'camera' | 'fog' | 'sun'>;
  quality: QualitySetting;
  player: PlayerRecord;
  registry: BattleRegistry;
  /** Health of the player's left and right track. */
  trackHealth: readonly number[];
  tiles: { update(position: Vector3, quality: number, view: { direction: Vector3; far: number }): void };
  trees: BatchedScenery;
  props: BatchedScenery;
  buildings: { update(centre: Vector3, frusta: ViewFrusta): void };
  microdetails: { update(position: Vector3, quality: number): void };
  farShadows: { update(): void };
  boundary: { update(position: Vector3, range: number): void };
}

/** Frames between two looks at every object of the map. */
const STRIDE = 12;
const LANDMARK_RANGE = 1050; // m
const HOUSE_RANGE = 550; // m
const PROP_RANGE = 280; // m
const TANK_REACH = 6; // m
/** The fence's posts stand close together: they show a little beyond the distance at which one alone would, m. */
const POST_BREADTH = 0.5;

const hull = new Sphere();

/** Keeps out of the frame what the player can't see: by direction, by distance and by the quality level. */
export class SurfaceCulling {
  readonly frusta = new ViewFrusta();
  private readonly view = { direction: new Vector3(), far: 0 };
  private frames = 0;

  constructor(private readonly parts: SurfaceCullingParts) {}

  private get preset(): QualityPreset {
    return QualityPresets[this.parts.quality.level];
  }

  /** Once for each frame. */
  update(): void {
    this.updateTiles();
    this.cullScenery();
    if (this.frames++ % STRIDE === 0) this.cullObjects();
    this.showTrackLinks();
  }

  /** Another quality level must be seen at once. */
  refresh(): void {
    this.frames = 0;
    this.update();
  }

  private updateTiles(): void {
    const { stage, quality, tiles } = this.parts;
    stage.camera.getWorldDirection(this.view.direction);
    this.view.far = stage.fog.far;
    tiles.update(stage.camera.position, quality.level, this.view);
  }

  private cullScenery(): void {
    const { stage, trees, props, buildings } = this.parts;
    const { camera, sun } = stage;
    this.frusta.update(camera, sun);
    const { forest, modelRange } = this.preset;
    trees.update(camera.position, forest, modelRange, this.frusta);
    props.update(camera.position, Math.min(forest, PROP_RANGE), modelRange, this.frusta);
    buildings.update(camera.position, this.frusta);
  }

  private cullObjects(): void {
    const { stage, quality, registry, microdetails, boundary } = this.parts;
    const { position } = stage.camera;
    microdetails.update(position, quality.level);
    this.parts.farShadows.update();
    boundary.update(position, Math.min(stage.fog.far + 35, POST_BREADTH / this.preset.finest));
    for (const entity of registry.entities) {
      const node = entity.g ?? entity.m;
      if (node && !isDrawnByOthers(entity)) this.cullObject(entity, node, position);
    }
    showDetailsWithin(stage.scene, position, this.preset.modelRange);
  }

  private cullObject(entity: GameEntity, node: Object3D, from: Vector3): void {
    const { cull, houseRange, modelRange, finest } = this.preset;
    const isHouse = entity.kind === 'house';
    const distance = flatLength(node.position.x - from.x, node.position.z - from.z);
    const range = entity.landmark ? LANDMARK_RANGE : isHouse ? Math.max(cull, HOUSE_RANGE) : cull;
    node.visible = distance < range;
    entity.setDetail?.(distance < (isHouse ? houseRange : modelRange));
    entity.details?.visible(distance < modelRange);
    if (distance < modelRange) entity.details?.showDownTo(finest * (distance - entity.radius));
  }

  private showTrackLinks(): void {
    const { stage, player, registry, quality, trackHealth } = this.parts;
    const isNear = areCloserThan(player.t.g.position, stage.camera.position, this.preset.modelRange);
    showTrackLinks(player.t, trackHealth, quality.level > 0 && isNear);
    for (const { alive, pos, t } of registry.enemyTanks) {
      if (alive && this.frusta.view.intersectsSphere(hull.set(pos, TANK_REACH))) t.syncTracks();
    }
  }
}

/** Standing trees have their batch; what comes for the player is never hidden. */
function isDrawnByOthers({ kind, falling, air }: GameEntity): boolean {
  return (kind === 'tree' && !falling) || kind === 'enemy' || kind === 'train' || air === true;
}
