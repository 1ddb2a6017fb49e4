import { type Camera, Color, Layers, type Material, type Mesh, type Object3D, type Scene } from 'three';
import { createGameRenderer } from '../../src/engine/rendering/game-renderer';
import { INK } from './picture';
import { softwareCanvas } from './software-gl/software-context';

/** Of the picture, in letters, each of them twice as high as wide. */
const [COLUMNS, ROWS] = [40, 12];
const DOWN = 2;
const AIR = 7;

const letterFor = (share: number): string => INK[Math.floor(Math.min(0.999, Math.max(0, share)) * INK.length)]!;

/** Smoke, fire, sparks, and balls and rings of light. */
const isAir = (node: Object3D): boolean => ((node as Mesh).material as Material | undefined)?.transparent === true;

/**
 * Smoke, fire and sparks as their own shaders paint them, in letters: how bright they are before a dark sky, and beside it how
 * much redder than blue. Before the usual sky all smoke is seen.
 */
export function shadedAir(scene: Scene, camera: Camera, background = 0x1a1a1a): string {
  const screen = softwareCanvas(COLUMNS, ROWS * DOWN);
  const renderer = createGameRenderer(screen);
  const before = new Map<Object3D, number>();
  scene.traverse((node) => {
    if (isAir(node)) before.set(node, node.layers.mask);
  });
  for (const node of before.keys()) node.layers.set(AIR);
  const { layers } = camera;
  camera.layers = new Layers();
  camera.layers.set(AIR);
  scene.background = new Color(background);
  renderer.render(scene, camera);
  for (const [node, mask] of before) node.layers.mask = mask;
  camera.layers = layers;

  const pixels = screen.readScreen();
  const meanOf = (column: number, row: number, channel: number): number => {
    let sum = 0;
    for (let part = 0; part < DOWN; part++) sum += pixels[4 * ((row * DOWN + part) * COLUMNS + column) + channel]!;
    return sum / DOWN / 255;
  };
  const sky = meanOf(0, 0, 0);
  return Array.from({ length: ROWS }, (_, row) => {
    const letters = Array.from({ length: COLUMNS }, (_, column) => {
      const [red, green, blue] = [0, 1, 2].map((channel) => meanOf(column, row, channel)) as [number, number, number];
      const bright = 0.3 * red + 0.59 * green + 0.11 * blue;
      const isSky = Math.abs(bright - sky) + Math.abs(red - blue) < 0.02;
      return isSky ? [' ', ' '] : [letterFor(bright), letterFor(red - blue + 0.2)];
    });
    return [0, 1]
      .map((side) => letters.map((pair) => pair[side]).join(''))
      .join('   ')
      .trimEnd();
  }).join('\n');
}
