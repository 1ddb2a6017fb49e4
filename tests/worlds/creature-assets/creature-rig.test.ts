import {
  Box3,
  Group,
  type Mesh,
  PerspectiveCamera,
  Raycaster,
  ShaderLib,
  type SkinnedMesh,
  Vector3,
  type WebGLProgramParametersWithUniforms,
} from 'three';
import { expect, test, vi } from 'vitest';
import { voxelizeMesh } from '../../../src/engine/combat/debris/voxel-sampling';
import { lcgRandom } from '../../../src/math/random-streams';
import { CreatureRig, preloadUnderworldActors } from '../../../src/worlds/creature-assets';
import { ActorMaterial } from '../../../src/worlds/creature-assets/actor-material';
import { loadDrawnModel } from '../../play/drawn-files';

await preloadUnderworldActors(loadDrawnModel);

test('callers share one load, and after a failure all three files are asked for again', async () => {
  vi.resetModules();
  const fresh = await import('../../../src/worlds/creature-assets');
  expect(() => new fresh.CreatureRig('bat')).toThrow('Actor assets are not ready');
  const noBat = async (path: string) =>
    /bat/.test(path) ? { scene: new Group(), animations: [] } : loadDrawnModel(path);
  await expect(fresh.preloadUnderworldActors(noBat)).rejects.toThrow('Missing animated skin: bat');
  const load = vi.fn(loadDrawnModel);
  await Promise.all([fresh.preloadUnderworldActors(load), fresh.preloadUnderworldActors(load)]);
  expect(load).toHaveBeenCalledTimes(3);
});

test('a clip lasts as long as it is told, and only a restart begins it anew, without a jump', () => {
  const rig = new CreatureRig('spider');
  const bite = rig.play('Bite', { once: true, duration: 1.3 });
  rig.update(0.65);
  expect(rig.play('Bite', { duration: 9 }).time).toBeCloseTo(bite.getClip().duration / 2);
  rig.update(5);
  expect(bite.time).toBe(bite.getClip().duration);
  const held = rig.node('spine_2')!.position.clone();
  expect(rig.play('Bite', { restart: true }).time).toBe(0);
  rig.update(0.001);
  expect(rig.node('spine_2')!.position.distanceTo(held)).toBeLessThan(0.02);
  expect(() => rig.play('Dance')).toThrow('Missing spider animation Dance');
});

test.each(['spider', 'bat', 'demon'] as const)('a %s throws a shadow', (id) => {
  expect(new CreatureRig(id).meshes.filter(({ castShadow }) => !castShadow)).toEqual([]);
});

test('grounding stands the lowest sole at its clearance, and leaves the feet true', () => {
  const slope = (x: number, z: number) => 7 + 0.2 * x - 0.1 * z;
  const rig = new CreatureRig('spider');
  rig.ground(slope, 0.04);
  const told = rig.feet.map(({ gap }) => gap);
  expect(Math.min(...told)).toBeCloseTo(0.04, 6);
  expect(rig.sampleFeet(slope).map(({ gap }) => gap)).toEqual(told.map((gap) => expect.closeTo(gap, 5)));
  const bat = new CreatureRig('bat', { width: 15 });
  bat.ground(slope);
  expect([bat.feet, bat.node('Body')!.getWorldPosition(new Vector3()).y]).toEqual([[], 2.5]);
});

test('a creature is drawn whole from near by and coarsely from afar, and every ray meets the whole one', () => {
  const { g, meshes } = new CreatureRig('spider');
  g.updateMatrixWorld(true);
  const [skin] = meshes as [SkinnedMesh];
  const whole = skin.geometry.index!.count;
  const drawnFrom = (away: number): number => {
    const camera = new PerspectiveCamera(62);
    camera.position.z = away;
    let drawn = 0;
    skin.onBeforeRender(...([null, null, camera] as unknown as Parameters<Mesh['onBeforeRender']>));
    drawn = skin.geometry.index!.count;
    skin.onAfterRender(...([null, null, camera] as unknown as Parameters<Mesh['onAfterRender']>));
    expect(skin.geometry.index!.count).toBe(whole);
    return drawn / whole;
  };
  expect(drawnFrom(8)).toBe(1);
  expect(drawnFrom(300)).toBeLessThan(0.6);
});

test('a wing sweep moves both wings alike and never adds up', () => {
  const rig = new CreatureRig('demon');
  rig.g.rotation.y = 2;
  const heights = (wingSweep: number) => {
    rig.update(0, { wingSweep });
    return ['L', 'R'].map((side) => rig.node(`wing_tip_0_${side}`)!.getWorldPosition(new Vector3()).y);
  };
  const [rest, swept] = [heights(0), heights(0.6)];
  expect(swept[0]).toBeLessThan(rest[0]! - 2);
  expect(swept[1]).toBeCloseTo(swept[0]!);
  expect([heights(0.6), heights(0)]).toEqual([swept, rest]);
});

test.each([
  { id: 'spider', clip: 'Bite' },
  { id: 'bat', clip: 'Bat_Hit' },
] as const)("segments meet a $id where three's own ray does, pose after pose", ({ id, clip }) => {
  const rig = new CreatureRig(id);
  const mesh = rig.meshes[0]!;
  const random = lcgRandom(1);
  const near = (reach: number) =>
    new Vector3(random(), random(), random())
      .subScalar(0.5)
      .multiplyScalar(reach)
      .add(rig.g.position)
      .add({ x: 0, y: 2.5, z: 0 });
  let hits = 0;
  rig.play(clip);
  for (let pose = 0; pose < 5; pose++) {
    rig.g.position.set(200 + pose, 40, -90);
    rig.g.rotation.y = pose;
    rig.update(0.13);
    mesh.computeBoundingSphere();
    for (let shot = 0; shot < 20; shot++) {
      const [from, to] = [near(20), near(4)];
      const [wanted] = new Raycaster(from, to.clone().sub(from).normalize(), 0, from.distanceTo(to)).intersectObject(
        mesh,
      );
      expect(rig.segmentContact(from, to)?.point.distanceTo(from) ?? -1).toBeCloseTo(wanted?.distance ?? -1, 3);
      if (wanted) hits++;
    }
  }
  expect(hits).toBeGreaterThan(20);
});

test('the cubes of a rig that has moved since its last pose appear where it is', () => {
  const rig = new CreatureRig('spider');
  rig.g.position.set(100, 0, 0);
  expect(voxelizeMesh(rig.g).bounds.getCenter(new Vector3()).x).toBeCloseTo(100, 0);
});

test('a bat asks for all the room that its wings sweep, and for some above and below', () => {
  const rig = new CreatureRig('bat', { width: 9 });
  const { radius, bottom, top } = rig.flightEnvelope!;
  const swept = new Box3();
  for (let pose = 0; pose < 40; pose++) {
    rig.update(0.07);
    swept.expandByObject(rig.g, true);
  }
  const { min, max } = swept;
  expect([top - max.y, min.y - bottom]).toEqual([expect.closeTo(1.5, 0.5), expect.closeTo(1.5, 0.5)]);
  expect(radius).toBeGreaterThan(Math.max(max.x, max.z, -min.x, -min.z) - 0.1);
});

test("a copy of a material keeps its creature's shading, and the patches fit this three", () => {
  for (const id of ['spider', 'bat', 'demon'] as const) {
    const copy = new ActorMaterial(id).clone();
    const shader = { ...ShaderLib.standard, uniforms: {} };
    copy.onBeforeCompile(shader as WebGLProgramParametersWithUniforms);
    expect([copy.customProgramCacheKey(), Object.keys(shader.uniforms)]).toEqual([`actor-${id}`, ['heat', 'hurt']]);
  }
});
