import { type PerspectiveCamera, Vector3 } from 'three';
import type { BanterActor } from '../../combat/enemies/banter-director';
import type { EnemyBanter } from '../../combat/enemies/enemy-banter';
import type { ViewState } from '../../contracts/control-state';
import type { HeightAt } from '../../contracts/ground-queries';
import type { PlayerRecord } from '../../contracts/player-record';
import type { RunFlags } from '../../contracts/run-state';
import type { WorldLayers } from '../layers/world-layers';
import type { FrameState } from './frame-state';

interface BanterFeedParts {
  banter: EnemyBanter;
  camera: PerspectiveCamera;
  layers: WorldLayers;
  run: RunFlags;
  view: ViewState;
  frame: FrameState;
  player: PlayerRecord;
  enemyTanks: readonly BanterActor[];
  ground: HeightAt;
  replaying(): boolean;
}

/** A bubble counts as hidden when the ground comes this close below the line to it, m. */
const GROUND_CLEARANCE = 0.25;

/** Only tanks speak, and the height-field worlds have none. */
const NOBODY: readonly BanterActor[] = [];

const sample = new Vector3();

/** Both planets lie around the origin. */
const radialUp = (point: Vector3, out: Vector3): Vector3 => out.copy(point).normalize();

/** Tells the enemies' remarks who is there and what the player can see, in whatever world he is. */
export class BanterFeed {
  constructor(private readonly parts: BanterFeedParts) {}

  readonly update = (dt: number): void => {
    const { banter, camera, layers, player, enemyTanks } = this.parts;
    const sphere = layers.spherical;
    banter.update(dt, {
      actors: layers.current ? (sphere?.speakers() ?? NOBODY) : enemyTanks,
      world: layers.active,
      player: player.pos,
      camera,
      up: sphere && radialUp,
      enabled: this.isOn(),
      occluded: sphere ? (from, to, actor) => sphere.hidesSpeaker(from, to, actor) : this.isBehindHill,
    });
  };

  private isOn(): boolean {
    const { run, view, frame, layers, replaying } = this.parts;
    if (!run.started || run.paused || run.ended || frame.simulationFrozen || replaying()) return false;
    const isFollowing = layers.current ? layers.current.shotCamera.following : view.following;
    return !isFollowing && !layers.spherical?.atlas.active;
  }

  private readonly isBehindHill = (from: Vector3, to: Vector3): boolean => {
    for (let tenth = 1; tenth < 10; tenth++) {
      const { x, y, z } = sample.lerpVectors(from, to, tenth / 10);
      if (y - this.parts.ground(x, z) < GROUND_CLEARANCE) return true;
    }
    return false;
  };
}
