import { Color, HemisphereLight, Matrix4, PerspectiveCamera, Scene, Vector3 } from 'three';
import { test } from 'vitest';
import { farLayer, type Layer, nearLayer } from '../../../src/engine/flat-world/scenery/land-flora/layers';
import type { Flora } from '../../../src/engine/rendering/undergrowth/flora';
import { Undergrowth } from '../../../src/engine/rendering/undergrowth/undergrowth';
import { FrameDrawer } from '../../play/software-gl/frame-drawer';

/** m; a plant of each form stands in the middle of each plot. */
const PLOT = 8;
/** Large enough to be seen from above. */
const SIZE = 3;
/** The near plants end at the last of these, by quality level; m. */
const REACH = [20, 36, 48] as const;

/** Grows every form in a row of its own, from so many rows on. */
function inRows({ beds, reach }: Layer, rows: number): Flora {
  return {
    beds,
    reach,
    visitPlots({ x }, within, visit) {
      for (let plot = Math.floor((x - within) / PLOT); plot * PLOT < x + within; plot++) {
        const away = Math.max(0, Math.abs((plot + 0.5) * PLOT - x) - PLOT / 2);
        if (away < within) visit(plot, away);
      }
    },
    sow(plot, plant) {
      beds.forEach((_, bed) => {
        const pose = new Matrix4().makeScale(SIZE, SIZE, SIZE).setPosition((plot + 0.5) * PLOT, 0, PLOT * (rows + bed));
        plant(bed, pose, new Color(0xd8c060));
      });
    },
  };
}

test('plants of every form grow smaller towards the end of their reach, where far ones take over', async () => {
  const near = nearLayer(REACH, 0.66);
  const time = { value: 0 };
  const layers = [
    new Undergrowth(inRows(near, 0), time),
    new Undergrowth(inRows(farLayer(REACH), near.beds.length), time),
  ];
  const camera = new PerspectiveCamera(11, 120 / 56, 1, 1000);
  camera.position.set(66, 400, 28);
  camera.up.set(0, 0, -1);
  camera.lookAt(66, 0, 28);
  camera.updateMatrixWorld();
  const player = new Vector3(-60, 0, 0);
  for (; player.x <= 0; player.x++) for (const layer of layers) layer.update(player, 2, camera);
  const scene = new Scene().add(new HemisphereLight(0xffffff, 0x888888, 3), ...layers.map(({ root }) => root));
  await new FrameDrawer().expectFrame('undergrowth-rows', scene, camera, 2);
});
