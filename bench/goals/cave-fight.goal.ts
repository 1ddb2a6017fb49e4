/*
 * Holds a cave fight and a spider's hit test to limits in ms. The fight's figures come from the
 * scene timings handed in; the hit test is timed here, on a rig that needs the drawn models loaded
 * first. A fixed seed gives the same segments in every run.
 */
import { Vector3 } from 'three';
import { lcgRandom } from '../../src/math/random-streams';
import { CreatureRig, preloadUnderworldActors } from '../../src/worlds/creature-assets';
import { loadDrawnModel } from '../../tests/play/drawn-files';
import { type Goals, ms } from '../goal';
import { CAVE_FIGHT } from '../scenes/cave-fight.scene';

const POSES = 2000;

export const goals: Goals = (timingsOf) => [
  {
    name: `one step of the ${CAVE_FIGHT}`,
    async measure() {
      const { median, most, worst } = (await timingsOf(CAVE_FIGHT))[0]!;
      return [ms('median', median, 2), ms('95 %', most, 5), ms('worst', worst, 25)];
    },
  },
  {
    name: 'a segment through a spider',
    async measure() {
      await preloadUnderworldActors(loadDrawnModel);
      const rig = new CreatureRig('spider');
      const random = lcgRandom(1);
      const [from, to] = [new Vector3(), new Vector3()];
      let total = 0;
      rig.play('Walk');
      for (let pose = 0; pose < POSES; pose++) {
        rig.update(1 / 60);
        from.setFromCylindricalCoords(10, 2 * Math.PI * random(), 1 + 3 * random());
        // Mirrors the start through the upright axis: from a height of 1 to 4 down or up to 2,
        // crossing the axis halfway, at 1.5 to 3.
        to.set(-from.x, 2, -from.z);
        const began = performance.now();
        rig.segmentContact(from, to);
        total += performance.now() - began;
      }
      return [ms('the first in a new pose, mean', total / POSES, 0.1)];
    },
  },
];
