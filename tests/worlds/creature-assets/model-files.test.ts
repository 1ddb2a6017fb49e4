import { readFile } from 'node:fs/promises';
import { validateBytes } from 'gltf-validator';
import { Box3, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { readModel } from '../../../src/engine/combat/debris/mesh-triangles';
import { CreatureRig, preloadUnderworldActors } from '../../../src/worlds/creature-assets';
import { buildAsset } from '../../../tools/build-assets';
import { loadDrawnModel } from '../../play/drawn-files';

await preloadUnderworldActors(loadDrawnModel);

const STEP = 1 / 60;
const level = () => 0;
const boundsOf = (rig: CreatureRig) => new Box3().setFromObject(rig.g, true);
const placeOf = (rig: CreatureRig, name: string) => rig.node(name)!.getWorldPosition(new Vector3());

test('the files are valid, within their budgets, and carry every clip', async () => {
  const files = [
    { id: 'spider', triangles: 6000, clips: 'Attack,Bite,Death,Death 2,Eating,Hit,Idle,Jump,Walk' },
    { id: 'bat', triangles: 4000, clips: 'Bat_Attack,Bat_Attack2,Bat_Death,Bat_Flying,Bat_Hit' },
    { id: 'demon', triangles: 14000, clips: 'attack,die,idle1,idle2,idle3,spell' },
  ] as const;
  let weight = 0;
  for (const { id, triangles, clips } of files) {
    const bytes = new Uint8Array(await readFile(await buildAsset(`models/underworld-1/${id}.glb`)));
    const rig = new CreatureRig(id);
    weight += bytes.length;
    expect((await validateBytes(bytes)).issues, id).toMatchObject({ numErrors: 0, numWarnings: 0 });
    expect(rig.meshes[0]!.geometry.index!.count / 3, id).toBeLessThanOrEqual(triangles);
    expect(String(rig.clips.map(({ name }) => name).sort())).toBe(clips);
  }
  expect(weight).toBeLessThan(2.5e6);
});

test.each([
  { width: 12, speed: 5, cycle: 0.52 },
  { width: 19, speed: 3, cycle: 1.37 },
])('a spider $width m wide walks on four feet or more, and they do not slide', ({ width, speed, cycle }) => {
  const rig = new CreatureRig('spider', { width });
  expect(boundsOf(rig).max.y).toBeLessThan((5.5 * width) / 12);
  rig.play('Walk', { duration: cycle });
  rig.update(cycle);
  let before: (Vector3 | false)[] = [];
  for (let time = 0; time < cycle; time += STEP) {
    rig.g.position.z += speed * STEP;
    rig.update(STEP);
    rig.ground(level, 0);
    const standing = rig.feet.map(({ gap, position }) => gap < 0.03 && position.clone());
    expect(standing.filter(Boolean).length).toBeGreaterThanOrEqual(4);
    standing.forEach((toe, leg) => {
      const was = before[leg];
      if (toe && was) expect(toe.distanceTo(was)).toBeLessThan(0.04);
    });
    before = standing;
  }
});

test('the demon fits under the lava and on his island, and his hooves stay put in every clip', () => {
  const rig = new CreatureRig('demon');
  rig.update(0, { wingSweep: 0.48 });
  rig.ground(level);
  expect(boundsOf(rig).max.y).toBeLessThan(55);
  expect(placeOf(rig, 'root011').y).toBeCloseTo(35, 0);
  const hooves = rig.feet.map(({ name }) => placeOf(rig, name));
  for (const { position } of rig.feet) expect(Math.hypot(position.x, position.z)).toBeLessThan(9);
  for (const clip of ['spell', 'attack', 'die']) {
    rig.play(clip, { once: true, duration: 1, fade: 0.01 });
    for (let step = 0; step < 30; step++) {
      rig.update(2 * STEP);
      rig.feet.forEach(({ name }, foot) => {
        expect(placeOf(rig, name).distanceTo(hooves[foot]!), `${clip} ${step}`).toBeLessThan(0.3);
      });
    }
  }
});

test('the demon comes apart in 50 to 70 pieces, where he stands now', () => {
  const rig = new CreatureRig('demon');
  rig.g.position.set(400, 0, 0);
  const { pieces } = readModel(rig.g);
  expect(pieces.length).toBeGreaterThanOrEqual(50);
  expect(pieces.length).toBeLessThanOrEqual(70);
  for (const piece of pieces) expect(Math.abs(piece.bounds().min.x - 400)).toBeLessThan(55);
});
