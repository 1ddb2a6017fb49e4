import { Group, type Mesh, type MeshBasicMaterial, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { BlobShadows } from '../../../../src/engine/structures/set-pieces/kit/blob-shadows';
import { addPartMesh, SET_PIECE_GEOMETRIES } from '../../../../src/engine/structures/set-pieces/kit/set-piece-meshes';
import type { Triple } from '../../../../src/math/vectors';
import { plainForms } from '../../../play/fake-host';

const { box, cylinder, icosahedron } = SET_PIECE_GEOMETRIES;

test.each([
  { geometry: box, size: [2.4, 0.45, 3.2], form: 'panel' },
  { geometry: box, size: [4.2, 2.5, 3.5], form: 'cabin' },
  { geometry: box, size: [4.7, 2.5, 11.4], form: 'armor' },
  { geometry: cylinder, size: [1.44, 0.48, 1.44], form: 'wheel' },
  { geometry: cylinder, size: [1.1, 1.6, 1.1], form: 'cylinder' },
  { geometry: icosahedron, size: [1, 1, 1], form: 'nose' },
])('a part of $size is drawn as $form', ({ geometry, size, form }) => {
  const asked: string[] = [];
  const forms = {
    ...plainForms,
    fleetForm: (name: string, fallback: typeof box) => {
      asked.push(name);
      return fallback;
    },
  };
  addPartMesh(new Group(), 0xffffff, size as Triple, [0, 0, 0], geometry, forms as typeof plainForms);
  expect(asked).toEqual([form]);
});

test('a soft shadow lies on the ground, fades with height and goes with its owner', () => {
  const scene = new Group();
  const crate = new Group();
  let isAlive = true;
  const stops: string[] = [];
  const fade = { addColorStop: (_place: number, colour: string) => stops.push(colour) };
  const painted: number[][] = [];
  const pen = { createRadialGradient: () => fade, fillRect: (...area: number[]) => void painted.push(area) };
  const slope = new Vector3(0.6, 0.8, 0);
  const shadows = new BlobShadows(
    scene,
    () => 7,
    () => slope,
    () => ({ getContext: () => pen }) as unknown as HTMLCanvasElement,
  );
  shadows.add(crate, 3, 4, 1, () => isAlive);
  crate.position.set(5, 10, 6);
  shadows.update(true);
  const shadow = scene.children[0] as Mesh;
  expect(shadow.visible).toBe(true);
  expect(shadow.position.toArray()).toEqual([5, 7.055, 6]);
  expect(shadow.scale.toArray()).toEqual([3, 1, 4]);
  expect(new Vector3(0, 1, 0).applyQuaternion(shadow.quaternion).distanceTo(slope)).toBeCloseTo(0);
  const { map, opacity } = shadow.material as MeshBasicMaterial;
  expect(opacity).toBeCloseTo(0.32 / 1.9);
  expect([map !== null, stops.at(-1), painted], 'it is round').toEqual([true, 'rgba(0,0,0,0)', [[0, 0, 64, 64]]]);
  isAlive = false;
  shadows.update(false);
  expect(scene.children).toEqual([]);
});
