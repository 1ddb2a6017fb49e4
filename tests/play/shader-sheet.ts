import {
  BackSide,
  BufferAttribute,
  BufferGeometry,
  Color,
  DirectionalLight,
  HemisphereLight,
  InstancedMesh,
  Line,
  type Material,
  Matrix4,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  PerspectiveCamera,
  Points,
  Scene,
  Sprite,
  type SpriteMaterial,
  Vector3,
} from 'three';
import { createGameRenderer } from '../../src/engine/rendering/game-renderer';
import { fromLevel } from '../../src/math/attitude';
import { UP } from '../../src/math/axes';
import { compileShader, shaderClocks } from './compiled-shaders';
import { expectKnown } from './picture';
import { fillPictures } from './software-gl/frame-drawer';
import { softwareCanvas } from './software-gl/software-context';

/** Places that are looked at, each farther off than the one before; m. */
const DISTANCES = [4.5, 8, 14, 25, 50, 100];
/** Whatever runs on would be somewhere else in each run. */
const MOMENT = 1;
/** Materials of many colours share a shader: all are painted alike here. */
const PAINT = [0.5, 0.6, 0.35] as const;
/** Of the picture of a place. */
const PIXELS = 3;
/** Of 255. */
const TOLERANCE = 14;

const screen = softwareCanvas(PIXELS, PIXELS);
const renderer = createGameRenderer(screen);

/** What is drawn in loose squares lies at their middles: films show it. */
const isLoose = ({ attributes }: BufferGeometry): boolean =>
  ['ball', 'place', 'spot'].some((name) => name in attributes);

/**
 * A square that fills the picture. What else a shader asks of a corner it gets from the first one of its own mesh, but for
 * a batch, which begins with whatever came first.
 */
function patchAt(node: Mesh, place: Vector3, normal: Vector3, size: number, at: number): BufferGeometry {
  const right = new Vector3(0.3, 0.2, 1).cross(normal).setLength(size);
  const ahead = new Vector3().crossVectors(normal, right);
  const corners = [-1, 1].flatMap((x) =>
    [-1, 1].map((y) => place.clone().addScaledVector(right, x).addScaledVector(ahead, y).toArray()),
  );
  const own = node.name === 'batches' ? {} : node.geometry.attributes;
  const first = Object.entries(own).map(([name, attribute]) => [
    name,
    Array.from({ length: attribute.itemSize }, (_, part) => (attribute as BufferAttribute).getComponent(0, part)),
  ]);
  const same: Record<string, number[]> = {
    ...Object.fromEntries(first),
    ...{ normal: normal.toArray(), uv: [0.13 * at, 0.9 - 0.11 * at], color: [1, 1, 1] },
  };
  const geometry = new BufferGeometry();
  const give = (name: string, numbers: readonly number[][]): void => {
    geometry.setAttribute(name, new BufferAttribute(new Float32Array(numbers.flat()), numbers[0]!.length));
  };
  for (const [name, value] of Object.entries(same)) {
    give(
      name,
      corners.map(() => value),
    );
  }
  give('position', corners);
  return geometry;
}

function patchOf(node: Object3D, material: Material, geometry: BufferGeometry): Object3D {
  if (node instanceof Points) return new Points(geometry, material);
  if (node instanceof Line) return new Line(geometry, material);
  if (node instanceof Sprite) {
    const sprite = new Sprite(material as SpriteMaterial);
    sprite.position.fromBufferAttribute(geometry.getAttribute('position'), 0);
    return sprite;
  }
  if (!(node instanceof InstancedMesh)) return new Mesh(geometry, material);
  const copies = new InstancedMesh(geometry, material, 1);
  copies.setMatrixAt(0, new Matrix4());
  if (node.instanceColor) copies.setColorAt(0, new Color(0xffffff));
  return copies;
}

/** For each place the colour and opacity of the picture's middle. */
function paintPlaces(node: Object3D, material: Material, foot: Vector3, up: Readonly<Vector3>): string {
  const scene = new Scene();
  const sun = new DirectionalLight(0xffeedd, 2);
  sun.position.set(0.36, 0.8, 0.48);
  scene.add(sun, new HemisphereLight(0x99aacc, 0x554433, 1));
  const camera = new PerspectiveCamera(50, 1, 0.1, 5000);
  camera.up.copy(up);
  const { color } = material as MeshStandardMaterial;
  const before = color?.clone();
  color?.setRGB(...PAINT);
  const places = DISTANCES.map((distance, at) => {
    const place = fromLevel(up, 7 * at, at, -5 * at, new Vector3()).add(foot);
    const normal = fromLevel(up, 0.5 * Math.sin(at), 1, 0.5 * Math.cos(at), new Vector3()).normalize();
    camera.position.copy(place).addScaledVector(normal, distance);
    camera.lookAt(place);
    const geometry = patchAt(node as Mesh, place, normal, distance, at);
    geometry.setIndex(material.side === BackSide ? [0, 1, 2, 1, 3, 2] : [0, 2, 1, 1, 2, 3]);
    const patch = patchOf(node, material, geometry);
    patch.frustumCulled = false;
    scene.add(patch);
    renderer.render(scene, camera);
    scene.remove(patch);
    const middle = 4 * Math.floor((PIXELS * PIXELS) / 2);
    return [...screen.readScreen().slice(middle, middle + 4)]
      .map((byte) => byte.toString(16).padStart(2, '0'))
      .join('');
  });
  if (before) color.copy(before);
  return places.join(' ');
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

/**
 * Compares what each shader of a scene makes of the same few places with what it always has made of them; or, so many
 * seconds later, what those make of them that have a clock.
 */
export async function expectShaderSheet(
  name: string,
  scene: Object3D,
  foot: Vector3,
  up: Readonly<Vector3> = UP,
  later = 0,
): Promise<void> {
  const clocks = shaderClocks(scene).map(({ clock, name: uniform }) => ({ clock, uniform, before: clock.value }));
  for (const { clock } of clocks) clock.value = MOMENT + later;
  const lines: string[] = [];
  const known = new Set<string | Material>();
  const emptyPictures = fillPictures(scene);
  scene.traverseVisible((node) => {
    const { geometry, material: own } = node as Mesh;
    if (!geometry || isLoose(geometry)) return;
    for (const material of [own].flat()) {
      if (known.has(material)) continue;
      known.add(material);
      const { vertexShader, fragmentShader, uniforms } = compileShader(material);
      if (later && !clocks.some(({ uniform }) => uniform in uniforms)) continue;
      const source = vertexShader + fragmentShader;
      if (known.has(source)) continue;
      known.add(source);
      const places = paintPlaces(node, material, foot, up);
      // Some shaders place their corners elsewhere: frames and films show what they paint.
      if (/[^0 ]/.test(places))
        lines.push(`${node.name || node.parent?.name || 'unnamed'} ${material.type}: ${places}`);
    }
  });
  emptyPictures();
  for (const { clock, before } of clocks) clock.value = before;
  const now = lines.sort().join('\n');
  await expectKnown(name, now, (old) => isWithin(now, old) && isWithin(old, now));
}
