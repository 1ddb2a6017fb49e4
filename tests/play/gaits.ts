import { type Mesh, type Object3D, Vector3 } from 'three';
import { vi } from 'vitest';
import { levelled } from '../../src/math/attitude';
import { getOrMake } from '../../src/math/maps';
import type { PlanetGame } from './games/planet-game';

const STEP = 1 / 60;
/** m in a step: what is slower, or was put elsewhere, is not looked at. */
const PACE = { least: 0.02, most: 2 };
/** Whatever has just struck the ground stops within a step. */
const DEBRIS = /-native-/;
const HAS_NOSE = /^(raider|vesicle-carrier|fauna|macrophage)-/;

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

interface Played {
  readonly scene: Object3D;
  step(): void;
  /** Draws a frame that lies half a step back, and looks while everything is in its place. */
  drawBetween(look: () => void): void;
}

/** All that travels in one step, and whether a frame half way between shows it anywhere else than half way. */
function watchStep({ scene, step, drawBetween }: Played) {
  const before = placesOf(scene);
  step();
  const after = placesOf(scene);
  let drawn = after;
  drawBetween(() => {
    drawn = placesOf(scene);
  });
  return [...after].flatMap(([node, place]) => {
    const [start, seen] = [before.get(node), drawn.get(node)];
    const way = place.clone().sub(start ?? place);
    if (!start || !seen || way.length() < PACE.least || way.length() > PACE.most || DEBRIS.test(node.name)) return [];
    const share = seen.clone().sub(start).dot(way) / way.lengthSq();
    return { node, place, way, judders: Math.abs(share - 0.5) > 0.25 };
  });
}

/** Takes one step, and names whatever judders beside the tank in it. Pieces that have just struck the ground stop. */
export function findJudder(played: Played): string[] {
  const kinds = new Map<string, boolean[]>();
  for (const { node, judders } of watchStep(played)) {
    const { name, type } = node;
    getOrMake(kinds, name.replace(/\d+/g, '#') || `${type} ${(node as Mesh).geometry?.type ?? ''}`, () => []).push(
      judders,
    );
  }
  return [...kinds].flatMap(([kind, all]) => (2 * all.filter(Boolean).length > all.length ? `${kind} judders` : []));
}

/**
 * Takes one step. Whatever travels in it must be half way in a frame between the two, or it would judder beside the
 * tank; and it goes nose first.
 */
export function findOddGaits({ host, world, planet, camera, pass }: PlanetGame): string[] {
  const { scene, drawer } = planet;
  const travelling = watchStep({
    scene,
    step: () => pass(STEP),
    drawBetween(look) {
      const render = vi.spyOn(drawer, 'render').mockImplementation(look);
      world.render(host.createRenderer({ antialias: false, pixelRatio: 1 }), camera, STEP / 2);
      render.mockRestore();
    },
  });
  return travelling.flatMap(({ node, place, way, judders }) => {
    const { name, matrixWorld } = node;
    const odd = judders ? [`${name} judders`] : [];
    const nose = new Vector3().setFromMatrixColumn(matrixWorld, 2);
    const isAskew =
      HAS_NOSE.test(name) && levelled(way, place.normalize()).length() > PACE.least && nose.angleTo(way) > 0.8;
    return isAskew ? [...odd, `${name} goes astray`] : odd;
  });
}
