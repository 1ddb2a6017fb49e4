import { type Object3D, Vector3 } from 'three';
import { vi } from 'vitest';
import type { PlanetGame } from './games/planet-game';

const STEP = 1 / 60;
/** m in a step: what is slower, or was put elsewhere, is not looked at. */
const PACE = { least: 0.03, most: 2 };
/** Whatever has just struck the ground stops within a step. */
const DEBRIS = /-native-/;

/** Where each whole thing is: one that lies in the scene, or in a group that is no thing itself. */
function placesOf(scene: Object3D): Map<Object3D, Vector3> {
  const places = new Map<Object3D, Vector3>();
  scene.updateMatrixWorld();
  const visit = (node: Object3D): void => {
    const place = new Vector3().setFromMatrixPosition(node.matrixWorld);
    if (place.lengthSq() > 0) places.set(node, place);
    else node.children.forEach(visit);
  };
  visit(scene);
  return places;
}

/** Takes one step: the names of whatever travels in it, but is not half way in a frame between the two. */
export function whatJudders({ host, world, planet, camera, pass }: PlanetGame): string[] {
  const { scene, drawer } = planet;
  const before = placesOf(scene);
  pass(STEP);
  const after = placesOf(scene);
  let drawn = after;
  const render = vi.spyOn(drawer, 'render').mockImplementation(() => {
    drawn = placesOf(scene);
  });
  world.render(host.createRenderer({ antialias: false, pixelRatio: 1 }), camera, STEP / 2);
  render.mockRestore();
  const juddering = [...after].filter(([node, place]) => {
    const [start, seen] = [before.get(node), drawn.get(node)];
    const way = place.clone().sub(start ?? place);
    if (!start || !seen || way.length() < PACE.least || way.length() > PACE.most) return false;
    return Math.abs(seen.clone().sub(start).dot(way) / way.lengthSq() - 0.5) > 0.25;
  });
  return juddering.map(([{ name }]) => name).filter((name) => !DEBRIS.test(name));
}
