import type { Camera } from 'three';
import type { EngineHost } from '../../contracts/engine-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { Feed, RunFlags } from '../../contracts/run-state';
import type { WorldLayers } from '../layers/world-layers';
import type { Operations } from './operations';
import { GuideMarker } from './panels/guide-marker';
import { RouteCard } from './panels/route-card';
import { WorldMissionPanel } from './panels/world-mission-panel';
import { type StoryPlaces, storyTarget } from './story-target';
import { WorldMissions } from './world-missions';

interface MissionWatchContext {
  readonly host: Pick<EngineHost, 'page' | 'viewport' | 'events' | 'storage'>;
  readonly player: PlayerRecord;
  readonly feed: Feed;
  readonly run: RunFlags;
  readonly layers: WorldLayers;
  /** In operations mode. */
  readonly operations?: Operations;
  /** Where the descent is played on the flat map. */
  readonly story: Pick<StoryPlaces, 'gate' | 'dish' | 'boss'>;
}

/** Follows the missions that lead through several worlds, and points the way. */
export class MissionWatch {
  readonly worlds: WorldMissions;
  /** The descent has its own guide in place of the panel. */
  readonly routeCard?: RouteCard;
  private readonly panel: WorldMissionPanel;
  private readonly marker: GuideMarker;

  constructor(private readonly ctx: MissionWatchContext) {
    const { host, player, feed, operations } = ctx;
    const { page, events, storage } = host;
    this.panel = new WorldMissionPanel(page, events);
    this.marker = new GuideMarker(page, 'world-mission-marker', 'hud');
    this.worlds = new WorldMissions({ storage, player, feed });
    if (!operations?.runner.story) return;
    this.routeCard = new RouteCard(page);
    this.worlds.enabled = false;
  }

  /** After every fixed step of any world. */
  update(dt: number): void {
    if (this.routeCard) this.followStory(dt, this.routeCard);
    else this.followWorldMission(dt);
  }

  /** Once a frame, when the camera has its place. */
  render(camera: Camera): void {
    const { pos } = this.ctx.player;
    this.routeCard?.render(camera, pos);
    this.marker.render(camera, pos);
  }

  private followStory(dt: number, routeCard: RouteCard): void {
    const { operations, feed, player, layers, story: places } = this.ctx;
    if (!operations) return;
    const result = operations.runner.update(dt);
    const { story } = operations.runner.state();
    if (story) {
      if (routeCard.stage !== undefined && routeCard.stage !== story.stage) feed.message(story.title);
      const lower = () => layers.lower;
      routeCard.update(story, storyTarget(story.stage, { ...places, player, lower }));
    }
    if (result) operations.end(result, 1500, 'КОРВАНТ ВЫДЕРЖАЛ');
  }

  private followWorldMission(dt: number): void {
    const { layers, run, operations } = this.ctx;
    const { worlds, panel, marker } = this;
    const result = worlds.observe(dt, {
      active: layers.active,
      lower: layers.lower,
      cell: layers.cell,
      paused: run.paused,
    });
    panel.show(worlds.shown);
    const below = panel.hasEnded ? undefined : worlds.target;
    marker.pointTo(below ?? (layers.isAt('surface') ? operations?.target() : undefined));
    if (!operations?.runner.item.worldMission) return;
    const { runner } = operations;
    if (result?.scenario === runner.item.id) runner.resolve(result.success, result.reason);
    const verdict = runner.update(dt);
    operations.showUntimed();
    if (verdict) operations.end(verdict);
  }
}
