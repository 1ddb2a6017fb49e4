import { type Object3D, PerspectiveCamera, type Sphere, Vector3 } from 'three';
import type { CellWorldContext } from '../../../src/engine/contracts/world-context';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import { CellWorld } from '../../../src/worlds/cell-world';
import { drawnSpheres } from '../../play/drawn-things';
import { cellGame, FREE_RANGE } from '../../play/games/cell-game';

const { host, world: first } = await cellGame(FREE_RANGE);

export const { supplies } = first.ctx;
export const renderer = host.createRenderer({ antialias: false, pixelRatio: 1 });

/** A new world in the one running game, with what it tells the game noted instead of done. */
export function freshWorld(changes: Partial<CellWorldContext> = {}) {
  const told = {
    wounds: [] as number[],
    messages: [] as string[],
    rewards: [] as unknown[],
    reports: 0,
    kills: 0,
    booms: 0,
    counts: {},
    /** What has been written on signs, the latest last. */
    signs: [] as string[],
    /** In which colour. */
    inks: [] as string[],
  };
  const suffered = new Set<string>();
  const penOn = (width: number, height: number) => {
    const pen = {
      fillStyle: '',
      fillText(text: string, x: number, y: number) {
        if (x > width || y > height) return;
        told.signs.push(text);
        told.inks.push(pen.fillStyle);
      },
    };
    return new Proxy(pen, { get: (own, name) => Reflect.get(own, name) ?? (() => undefined) });
  };
  const hands = { throttle: 0, steer: 0, brake: true };
  const ctx: CellWorldContext = {
    ...first.ctx,
    drive: () => hands,
    damage(amount, _reason, { hitId = '' } = {}) {
      // As the real tank, it takes a blow once.
      if (!hitId || !suffered.has(hitId)) told.wounds.push(amount);
      suffered.add(hitId);
    },
    message: (text) => told.messages.push(text),
    reward: (...reward) => told.rewards.push(reward),
    kill: () => void told.kills++,
    frameDelta: () => 0.1,
    boom: () => void told.booms++,
    hud: (report) => void Object.assign(told.counts, report),
    supplies: {
      ...supplies,
      makeCanvas: (width, height) =>
        ({ width, height, getContext: () => penOn(width, height) }) as unknown as HTMLCanvasElement,
    },
    hitReport: { ...first.ctx.hitReport, resolved: () => told.reports++ },
    ...changes,
  };
  const world = new CellWorld(ctx);
  world.enter();
  const { parts } = world;
  const camera = new PerspectiveCamera(62, 16 / 9);

  /** For so long, or until `isDone`. */
  function run(seconds: number, isDone?: () => boolean): void {
    for (let step = 0; step < Math.round(seconds / FIXED_STEP) && !isDone?.(); step++) world.step(FIXED_STEP);
  }

  /** In the middle of a frame, when everything has its place in the picture. */
  function look<Seen>(at: (scene: Object3D) => Seen): Seen {
    const seen: Seen[] = [];
    const render = (scene: Object3D) => void seen.push(at(scene));
    world.render({ ...renderer, render }, camera, 0);
    return seen[0]!;
  }

  /** What a frame draws so near to a place, m. */
  const seenAt = (place: Vector3, reach: number): Sphere[] =>
    look(drawnSpheres).filter(({ center }) => center.distanceTo(place) < reach);

  return {
    ...parts,
    world,
    told,
    hands,
    run,
    camera,
    look,
    seenAt,
    enemy: (id: string) => parts.enemies.entities.find((enemy) => enemy.id === id)!,
    eventsOf: (id: string) => parts.enemies.events.filter((event) => event.id === id),
    park: (x: number, z: number) => parts.driver.setDown(new Vector3(x, parts.height(x, z), z), 0),
  };
}
