import { Object3D, PerspectiveCamera, Scene, Vector3 } from 'three';
import { test } from 'vitest';
import { CombatEffects } from '../../../src/engine/effects/combat-effects';
import { FireAndDust } from '../../../src/engine/effects/fire-and-dust';
import { FlatGround } from '../../../src/engine/ground-frame/flat-ground';
import { UnderworldGate } from '../../../src/engine/structures/set-pieces/gate/underworld-gate';
import { UP } from '../../../src/math/axes';
import { expectPicture } from '../../play/picture';
import { shadedAir } from '../../play/shaded-air';
import { structureYard } from '../structures/structure-yard';

const STEP = 1 / 60;
/** High up: the ground in which smoke ends is seldom at the sea's level. */
const PLACE = new Vector3(30, 25, -40);
const over = (height: number) => PLACE.clone().setY(PLACE.y + height);

interface Effect {
  readonly name: string;
  /** Of the eye, m. */
  readonly away: number;
  readonly seconds: number;
  readonly sky?: number;
  begin(air: FireAndDust, shots: CombatEffects, scene: Scene): void;
}

const effects: Effect[] = [
  { name: 'blast', away: 16, seconds: 0.25, begin: (air) => air.blast(over(1), 8) },
  // The player keeps his sight.
  { name: 'blast-from-within', away: 2, seconds: 0.7, begin: (air) => air.blast(over(1), 8) },
  ...[10, 2].map(
    (away): Effect => ({
      name: `thin-smoke-from-${away}-m`,
      away,
      seconds: 0.7,
      begin({ effects }) {
        for (let puff = 0; puff < 6; puff++) effects.smokePuff(over(1), 1);
      },
    }),
  ),
  // Flames and soot end in the ground, too.
  {
    name: 'fire',
    away: 14,
    seconds: 0.5,
    begin({ effects }) {
      for (let puff = 0; puff < 3; puff++) effects.firePuff(over(0.5), 1.5);
    },
  },
  {
    name: 'hit-and-trail',
    away: 16,
    seconds: 0.3,
    begin(_air, shots) {
      shots.impact(PLACE, { id: 'ap', color: 0xff8855 }, new Vector3(1, 0, 0));
      const p = over(6);
      shots.trail({ p, v: new Vector3(150, 0, 0), m: new Object3D(), ammo: { id: 'he' } as never });
    },
  },
  { name: 'flash', away: 9, seconds: 0.02, begin: (_air, shots) => shots.muzzle(over(3), UP, { id: 'he' }) },
  // Smoke hides the sky, a flame doesn't.
  ...[false, true].map(
    (additive): Effect => ({
      name: additive ? 'flame-by-day' : 'smoke-by-day',
      away: 16,
      seconds: 0.1,
      sky: 0x666666,
      begin: (_air, shots) => shots.puff(over(3), new Vector3(), 12, 0.6, 0x803010, { additive }),
    }),
  ),
  {
    name: 'foam-of-the-funnel',
    away: 30,
    seconds: 0,
    begin(_air, _shots, scene) {
      const { context } = structureYard();
      const site = { ...PLACE, id: 'underworld', name: '', hint: '', r: 24 };
      const { funnel } = new UnderworldGate(
        { ...context, player: () => PLACE, open() {}, drain() {}, enter() {} },
        site,
      );
      funnel.visible = true;
      scene.add(funnel);
    },
  },
];

test.each(effects)('$name as a graphics card paints it', async ({ name, away, seconds, sky, begin }) => {
  const scene = new Scene();
  const camera = new PerspectiveCamera(55, 5 / 3, 0.1, 1000);
  camera.position.copy(over(3)).z += away;
  camera.lookAt(over(3));
  camera.updateMatrixWorld();
  const air = new FireAndDust({
    scene,
    eye: camera.position,
    ground: new FlatGround({ height: () => PLACE.y }),
    quality: () => 2,
  });
  const shots = new CombatEffects(scene);
  begin(air, shots, scene);
  for (let step = Math.round(seconds / STEP); step > 0; step--) {
    air.update(STEP);
    shots.update(STEP);
  }
  await expectPicture(`effects/shaded-${name}`, shadedAir(scene, camera, sky));
});
