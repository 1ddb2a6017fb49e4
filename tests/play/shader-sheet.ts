import {
  InstancedMesh,
  type Material,
  type Mesh,
  type Object3D,
  PerspectiveCamera,
  ShaderMaterial,
  Vector3,
} from 'three';
import { fromLevel } from '../../src/math/attitude';
import { UP } from '../../src/math/axes';
import { compileShader } from './compiled-shaders';
import type { Frame } from './glsl';
import { expectKnown } from './picture';
import { ShaderRun } from './shader-run';

/** Places that are looked at, each farther off than the one before; m. */
const DISTANCES = [3, 6, 12, 25, 50, 100];
/** Whatever runs on would be somewhere else in each run. */
const CLOCK = /time$|^seconds$|phase$/i;
/** Materials of many colours share a shader: all are painted alike here. */
const PAINT = [0.5, 0.6, 0.35];
/** Of 255. */
const TOLERANCE = 14;

const hex = (share: number): string =>
  Math.round(255 * Math.min(1, Math.max(0, share || 0)))
    .toString(16)
    .padStart(2, '0');

/** For each place the colour, the opacity, and where in the picture it is seen. */
function paintPlaces(run: ShaderRun, isOwn: boolean, foot: Vector3, up: Readonly<Vector3>): string {
  for (const name of Object.keys(run.uniforms)) if (CLOCK.test(name)) run.uniforms[name] = 1;
  if (!isOwn) run.uniforms.diffuse = PAINT;
  const camera = new PerspectiveCamera(50, 1, 0.1, 5000);
  camera.up.copy(up);
  const way = new Vector3();
  return DISTANCES.map((distance, at) => {
    const place = fromLevel(up, 7 * at, at, -5 * at, way)
      .add(foot)
      .clone();
    const normal = fromLevel(up, 0.5 * Math.sin(at), 1, 0.5 * Math.cos(at), new Vector3()).normalize();
    camera.position.copy(place).addScaledVector(normal, distance);
    camera.position.add(fromLevel(up, 0, 0, 0.6 * distance, way));
    camera.lookAt(way.copy(place).addScaledVector(up, 0.3));
    camera.updateMatrixWorld();
    const ownPlace = place.toArray();
    const corner: Frame = {
      position: ownPlace,
      normal: normal.toArray(),
      uv: [0.13 * at, 0.9 - 0.11 * at],
      // What is drawn in squares lies at their middles.
      ...Object.fromEntries(['ball', 'place', 'spot'].map((name) => [name, [...ownPlace, 1]])),
    };
    const { place: seen, handed } = run.place(camera, corner);
    const painted = run.paint(handed);
    return [...(painted ?? [0, 0, 0, 0]), (seen.x + 1) / 2, (seen.y + 1) / 2].map(hex).join('');
  }).join(' ');
}

const bytesOf = (places: string): number[] => [...places.matchAll(/../g)].map(([byte]) => Number.parseInt(byte, 16));

/** Whether the lines of one sheet are all to be found in another one, whatever their order. */
function isWithin(sheet: string, other: string): boolean {
  const others = other.split('\n').map((line) => line.split(': ') as [string, string]);
  return sheet.split('\n').every((line) => {
    const [title, places] = line.split(': ') as [string, string];
    const bytes = bytesOf(places.replaceAll(' ', ''));
    return others.some(([name, noted]) => {
      if (name !== title) return false;
      const before = bytesOf(noted.replaceAll(' ', ''));
      return bytes.every((byte, at) => Math.abs(byte - before[at]!) <= TOLERANCE);
    });
  });
}

/** Compares what each shader of a scene makes of the same few places with what it always has made of them. */
export async function expectShaderSheet(
  name: string,
  scene: Object3D,
  foot: Vector3,
  up: Readonly<Vector3> = UP,
): Promise<void> {
  const lines: string[] = [];
  const known = new Set<string | Material>();
  scene.traverse((node) => {
    for (const material of [(node as Mesh).material ?? []].flat()) {
      if (known.has(material)) continue;
      known.add(material);
      const { vertexShader, fragmentShader } = compileShader(material);
      const source = vertexShader + fragmentShader;
      if (known.has(source)) continue;
      known.add(source);
      const run = new ShaderRun(material, node instanceof InstancedMesh);
      const places = paintPlaces(run, material instanceof ShaderMaterial, foot, up);
      lines.push(`${node.name || node.parent?.name || 'unnamed'} ${material.type}: ${places}`);
    }
  });
  const now = lines.sort().join('\n');
  await expectKnown(name, now, (old) => isWithin(now, old) && isWithin(old, now));
}
