import { AmbientLight, type Material, Mesh, OrthographicCamera, Scene, Vector3 } from 'three';
import { test } from 'vitest';
import { createGameRenderer } from '../../../../src/engine/rendering/game-renderer';
import { STRUCTURE_GEOMETRIES, structureMaterial } from '../../../../src/engine/structures/model/structure-geometry';
import { looseIce } from '../../../../src/engine/structures/set-pieces/gate/ice-form';
import { expectPicture, INK } from '../../../play/picture';
import { softwareCanvas } from '../../../play/software-gl/software-context';

/** In letters, each of them twice as high as wide. */
const [COLUMNS, ROWS] = [64, 20];

interface Look {
  readonly name: string;
  readonly thing: Mesh;
  /** Whole size of the thing, and how much of its width is seen; m. */
  readonly size: readonly [number, number, number];
  readonly breadth: number;
  readonly from: Vector3;
}

const block = (material: Material): Mesh => new Mesh(STRUCTURE_GEOMETRIES.box, material);
const [ahead, beside, above] = [new Vector3(0, 0, 30), new Vector3(30, 0, 0), new Vector3(0, 30, 0.01)];
const looks: Look[] = [
  {
    name: 'bricks',
    thing: block(structureMaterial(0x999999, false, 'bricks')),
    size: [9, 9, 1],
    breadth: 3,
    from: ahead,
  },
  {
    name: 'side-bricks',
    thing: block(structureMaterial(0x999999, false, 'bricks')),
    size: [1, 9, 9],
    breadth: 3,
    from: beside,
  },
  {
    name: 'tiles',
    thing: block(structureMaterial(0x999999, false, 'tiles')),
    size: [9, 1, 9],
    breadth: 3,
    from: above,
  },
  {
    name: 'plates',
    thing: block(structureMaterial(0x999999, false, 'plates')),
    size: [9, 9, 1],
    breadth: 9,
    from: ahead,
  },
  { name: 'ice', thing: looseIce(), size: [19, 25, 18], breadth: 34, from: ahead },
];

test.each(looks)('$name look the same from close by', async ({ name, thing, size, breadth, from }) => {
  thing.scale.set(...size);
  const scene = new Scene().add(thing, new AmbientLight(0xffffff, 3));
  const height = (breadth * 2 * ROWS) / COLUMNS;
  const camera = new OrthographicCamera(-breadth / 2, breadth / 2, height / 2, -height / 2, 0.1, 90);
  camera.position.copy(from);
  camera.lookAt(0, 0, 0);
  const screen = softwareCanvas(COLUMNS, 2 * ROWS);
  createGameRenderer(screen).render(scene, camera);
  const pixels = screen.readScreen();
  const shades = Array.from({ length: COLUMNS * ROWS }, (_, letter) => {
    const at = 4 * (2 * Math.floor(letter / COLUMNS) * COLUMNS + (letter % COLUMNS));
    return pixels[at + 1]! + pixels[at + 4 * COLUMNS + 1]!;
  });
  // Its own lights and shades are what matters, not how bright it is.
  const [darkest, brightest] = [Math.min(...shades.filter((shade) => shade > 0)), Math.max(...shades)];
  const letters = shades.map((shade) => {
    const share = (shade - darkest) / (brightest + 1 - darkest);
    return share < 0 ? ' ' : INK[Math.floor(share * INK.length)]!;
  });
  const rows = Array.from({ length: ROWS }, (_, row) => letters.slice(row * COLUMNS, (row + 1) * COLUMNS).join(''));
  await expectPicture(`structures/finish-${name}`, rows.join('\n'), 12);
});
