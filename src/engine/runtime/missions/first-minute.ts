import { type Camera, Quaternion, Vector3 } from 'three';
import type { GameEntity } from '../../contracts/game-entity';
import type { FlatGame } from '../start/flat-game';
import { FirstMinuteDirector, type FirstMinuteSnapshot } from './first-minute-director';
import { hasCore, type PocketPort } from './launch-port';
import { FirstDispatch } from './panels/first-dispatch';

const tilt = new Quaternion();
const up = new Vector3();

/** The tutorial: its director, its radio and the ring on what to hit. */
export class FirstMinute {
  readonly director = new FirstMinuteDirector();
  private readonly dispatch: FirstDispatch;

  constructor(private readonly game: Pick<FlatGame, 'host' | 'pocketPort' | 'score'>) {
    this.dispatch = new FirstDispatch(game.host, (target) => this.director.choose(target));
  }

  /** One step of the flat map. */
  step(dt: number): void {
    const { director, dispatch } = this;
    const { host, pocketPort, score } = this.game;
    if (!pocketPort) return;
    director.update(dt, snapshotOf(pocketPort, score.stats.shots));
    dispatch.update(director.state());
    if (!director.won || director.recorded) return;
    director.recorded = true;
    host.storage.setItem('tank_first_minute', 'done');
  }

  /** Once a frame, unless a replay plays. */
  project(camera: Camera): void {
    this.dispatch.project(this.target(), camera);
  }

  /** What the player should hit, or watch fall. */
  target(): Vector3 | undefined {
    const port = this.game.pocketPort;
    const { phase, target } = this.director;
    if (!port || phase === 'saved' || phase === 'launched') return undefined;
    if (phase === 'falling') return port.tower.pos;
    switch (target) {
      case 'generator':
        return partPosition(port.generator, port.generator.core);
      case 'fuel':
        return partPosition(port.fuel, firstTagged(port.fuel, 'tank'));
      default:
        return partPosition(
          port.tower,
          port.tower.feet.find((foot) => port.tower.parts?.has(foot)),
        );
    }
  }
}

function snapshotOf({ tower, rocket }: PocketPort, shots: number): FirstMinuteSnapshot {
  const { x, y, z, w } = tower.body?.quaternion ?? { x: 0, y: 0, z: 0, w: 1 };
  return {
    shots,
    towerSupports: tower.feet.filter((foot) => tower.parts?.has(foot)).length,
    towerUp: up.set(0, 1, 0).applyQuaternion(tilt.set(x, y, z, w)).y,
    rocketPhase: rocket.phase,
    countdown: rocket.countdown,
    rocketCore: hasCore(rocket),
  };
}

function firstTagged({ parts }: GameEntity, tag: string): number | undefined {
  for (const [id, part] of parts ?? []) if (part.tag === tag) return id;
  return undefined;
}

/** The part as it stands now, or the structure where the part is gone. */
function partPosition(structure: GameEntity, id: number | undefined): Vector3 {
  structure.syncParts?.();
  const part = id === undefined ? undefined : structure.parts?.get(id);
  return part ? part.m.getWorldPosition(new Vector3()) : structure.pos;
}
