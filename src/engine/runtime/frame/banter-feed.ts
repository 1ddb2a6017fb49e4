import { Vector3 } from 'three';
import type { BanterActor } from '../../combat/enemies/banter-director';
import type { FlatGame } from '../start/flat-game';

/** A bubble counts as hidden when the ground comes this close below the line to it, m. */
const GROUND_CLEARANCE = 0.25;

/** Only tanks speak, and the height-field worlds have none. */
const NOBODY: readonly BanterActor[] = [];

const sample = new Vector3();

/** Both planets lie around the origin. */
const radialUp = (point: Vector3, out: Vector3): Vector3 => out.copy(point).normalize();

/** Tells the enemies' remarks who is there and what the player can see, in whatever world he is. */
export class BanterFeed {
  constructor(
    private readonly game: Pick<
      FlatGame,
      'banter' | 'frame' | 'layers' | 'player' | 'registry' | 'replays' | 'run' | 'stage' | 'terrain' | 'view'
    >,
  ) {}

  readonly update = (dt: number): void => {
    const { banter, stage, layers, player, registry } = this.game;
    const sphere = layers.spherical;
    banter.update(dt, {
      actors: layers.current ? (sphere?.speakers() ?? NOBODY) : registry.enemyTanks,
      world: layers.active,
      player: player.pos,
      camera: stage.camera,
      up: sphere && radialUp,
      enabled: this.isOn(),
      occluded: sphere ? (from, to, actor) => sphere.hidesSpeaker(from, to, actor) : this.isBehindHill,
    });
  };

  private isOn(): boolean {
    const { run, view, frame, layers, replays } = this.game;
    if (!run.started || run.paused || run.ended || frame.simulationFrozen || replays.active) return false;
    const isFollowing = layers.current ? layers.current.shotCamera.following : view.following;
    return !isFollowing && !layers.spherical?.atlas.active;
  }

  private readonly isBehindHill = (from: Vector3, to: Vector3): boolean => {
    for (let tenth = 1; tenth < 10; tenth++) {
      const { x, y, z } = sample.lerpVectors(from, to, tenth / 10);
      if (y - this.game.terrain.heightWithDeck(x, z) < GROUND_CLEARANCE) return true;
    }
    return false;
  };
}
