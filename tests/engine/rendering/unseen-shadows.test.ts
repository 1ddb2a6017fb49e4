import { Frustum, Group, Matrix4, type Object3D, PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { UnseenShadows } from '../../../src/engine/rendering/unseen-shadows';

test.each([
  ['the sun', [1, 1]],
  ['its right', [-1, 1]],
  ['the shadows', [-1, -1]],
  ['its left', [1, -1]],
] as const)(
  'towards %s, whatever stands in the picture or throws its shadow into it is drawn; all else is not',
  (_, way) => {
    const toSun = new Vector3(134, 88, 76);
    const camera = new PerspectiveCamera(62, 2, 1, 500);
    camera.position.set(0, 9, 0);
    camera.lookAt(60 * way[0], 0, 60 * way[1]);
    camera.updateMatrixWorld();
    const view = new Frustum().setFromProjectionMatrix(
      new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse),
    );
    const things = Array.from({ length: 900 }, (_, index) => {
      const pos = new Vector3(8 * (index % 30) - 120, 4, 8 * Math.floor(index / 30) - 120);
      return { kind: 'house', pos, radius: 4, g: new Group(), t: { g: new Group() } };
    });
    const [houses, tanks] = [things.slice(0, 600), things.slice(600)];
    const hidden = new Set<Object3D>();
    const shadows = new UnseenShadows({ entities: houses, enemyTanks: tanks } as never, toSun, {
      hide: (node) => void hidden.add(node),
    });
    shadows.hide(view);
    for (const { pos, g, t } of things) {
      // From the top of it down to where its shadow ends.
      const shade = Array.from({ length: 9 }, (_, step) =>
        pos
          .clone()
          .setY(8)
          .addScaledVector(toSun, -step / toSun.y),
      );
      if ([pos, ...shade].some((place) => view.containsPoint(place)))
        expect([g, t.g].filter((node) => hidden.has(node))).toEqual([]);
    }
    expect(hidden.size).toBeGreaterThan(300);
  },
);
