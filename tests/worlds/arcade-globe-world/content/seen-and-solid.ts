import { Vector3 } from 'three';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import { surfacesRound } from '../../../play/drawn-things';
import type { GlobeGame } from '../../../play/games/globe-game';

/** The camera goes up to a thing; then the frame's surfaces on a line can be asked for. */
function lookAt({ game, world, frames }: GlobeGame, { pos, radius }: GameEntity): ReturnType<typeof surfacesRound> {
  const { up, right } = world.surface.frameAt(pos);
  const position = pos.clone().addScaledVector(up, 6 + radius / 2);
  world.inspection = { position: position.addScaledVector(right, 10 + 1.5 * radius), target: pos.clone() };
  // How plainly a thing is drawn is decided in every sixth.
  frames(6);
  let found: ReturnType<typeof surfacesRound> = () => [];
  const { renderer } = game.stage;
  const { render } = renderer;
  renderer.render = (scene) => {
    found = surfacesRound(scene, pos, radius + 2);
  };
  frames(1);
  renderer.render = render;
  world.inspection = null;
  return found;
}

/** How far a thing's drawn surface, and what stops a tank, lie from where shells meet it: in the middle of all sides, m. */
export function gapsOf(globe: GlobeGame, thing: GameEntity): { seen: number; solid: number } | undefined {
  const { combatRuntime, physics, surface } = globe.world;
  const { pos, radius, body } = thing;
  const surfacesOn = lookAt(globe, thing);
  const up = surface.upAt(pos);
  const gaps = Array.from({ length: 12 }, (_, turn) => {
    const way = new Vector3(0.3, 0.2, 1).cross(up).applyAxisAngle(up, (turn * Math.PI) / 6);
    way.normalize().addScaledVector(up, 0.2 + 0.1 * (turn % 3));
    const from = pos.clone().add(way.setLength(3 + 2 * radius));
    const to = pos.clone().addScaledVector(way, -0.5);
    const contact = combatRuntime.contact(from, to, { terrain: false });
    if (contact?.hit !== thing) return [];
    const point = new Vector3().copy(contact.point);
    let stop = Number.POSITIVE_INFINITY;
    physics.raycastSourceAll(from, to, {}, (hit) => {
      if (hit.body === body) stop = Math.min(stop, hit.distance);
    });
    const seen = surfacesOn(from, point)[0]?.away ?? Number.POSITIVE_INFINITY;
    return { seen, solid: body ? Math.abs(from.distanceTo(point) - stop) : 0 };
  }).flat();
  const middleOf = (side: 'seen' | 'solid'): number =>
    gaps.map((gap) => gap[side]).sort((a, b) => a - b)[gaps.length >> 1]!;
  // What is all bars and gaps is hardly met.
  return gaps.length > 3 ? { seen: middleOf('seen'), solid: middleOf('solid') } : undefined;
}
