import { type PerspectiveCamera, Vector3 } from 'three';
import type { BanterActor } from '../../combat/enemies/banter-director';
import type { EnemyBanter } from '../../combat/enemies/enemy-banter';
import type { ViewState } from '../../contracts/control-state';
import type { HeightAt } from '../../contracts/ground-queries';
import type { PlayerRecord } from '../../contracts/player-record';
import type { RunFlags } from '../../contracts/run-state';
import type { FurtherWorld } from '../../contracts/sub-world';
import type { WorldLayers } from '../layers/world-layers';
import type { FrameState } from './frame-state';

export interface BanterFeedParts {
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

const sample = new Vector3();

/** Tells the enemies' remarks who is there and what the player can see, in whatever world he is. */
export class BanterFeed {
  constructor(private readonly parts: BanterFeedParts) {}

  readonly update = (dt: number): void => {
    const { banter, camera, layers, player, enemyTanks } = this.parts;
    const world = layers.current;
    banter.update(dt, {
      actors: world ? this.actorsOf(world) : enemyTanks,
      world: layers.active,
      player: player.pos,
      camera,
      enabled: this.isOn(world),
      occluded: world ? (from, to, actor) => this.isBehindSomething(world, from, to, actor) : this.isBehindHill,
    });
  };

  private actorsOf(world: FurtherWorld): readonly BanterActor[] {
    const listed = world.targets?.() ?? world.creatures ?? world.enemies?.entities ?? [];
    return (listed as readonly BanterActor[]).filter((actor) => actor.t?.g && actor !== this.parts.player);
  }

  private isOn(world: FurtherWorld | undefined): boolean {
    const { run, view, frame, replaying } = this.parts;
    if (!run.started || run.paused || run.ended || frame.simulationFrozen || replaying()) return false;
    const isFollowing = world ? world.shotCamera?.following : view.following;
    return !isFollowing && !world?.replay?.active && !world?.atlas?.active;
  }

  private isBehindSomething(world: FurtherWorld, from: Vector3, to: Vector3, actor: BanterActor): boolean {
    const contact = world.contact?.(from, to, { owner: 'p', radius: 0, ignoreEntity: this.parts.player });
    return contact !== undefined && contact.hit !== actor && contact.fraction < 0.97;
  }

  private readonly isBehindHill = (from: Vector3, to: Vector3): boolean => {
    for (let tenth = 1; tenth < 10; tenth++) {
      const { x, y, z } = sample.lerpVectors(from, to, tenth / 10);
      if (y - this.parts.ground(x, z) < GROUND_CLEARANCE) return true;
    }
    return false;
  };
}
