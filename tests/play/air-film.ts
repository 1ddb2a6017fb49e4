import {
  AdditiveBlending,
  Color,
  InstancedMesh,
  Matrix4,
  type Mesh,
  MeshBasicMaterial,
  type Object3D,
  Vector3,
} from 'three';
import { fromLevel } from '../../src/math/attitude';
import { UP } from '../../src/math/axes';
import { fileUnder } from '../../src/math/maps';
import { clamp, smoothRamp } from '../../src/math/scalars';
import { numbersOnCard } from './drawn-things';
import { INK } from './picture';
import { type Puff, puffsOf } from './puffs';

const [COLUMNS, ROWS] = [48, 14];
/** Points that are looked at for a letter, which is twice as high as wide. */
const [ACROSS, DOWN] = [2, 4];
const [WIDTH, HEIGHT] = [COLUMNS * ACROSS, ROWS * DOWN];
/** The air behind: fire is brighter and soot is darker. */
const GREY = 0.45;
/** The place itself lies a little above the picture's lower edge. */
const FOOT = 0.8;
/** A shape that shines is drawn as spots at its corners. */
const CORNER_LIGHT = 0.25;

interface Spot extends Omit<Puff, 'heat'> {
  /** From 0, it hides what is behind it, to 1, it only adds its light. */
  readonly adds: number;
}

function spotOf(puff: Puff): Spot {
  const { colour, heat, streak, height } = puff;
  if (height === undefined) return { ...puff, adds: streak ? heat : 0.15 * heat };
  return { ...puff, colour: colour.lerp(new Color(1.3, 0.75, 0.2), smoothRamp((heat - 0.15) / 0.35)), adds: 0 };
}

function chipsOf(mesh: InstancedMesh): Spot[] {
  const matrices = numbersOnCard(mesh.instanceMatrix);
  const colours = numbersOnCard(mesh.instanceColor!);
  return Array.from({ length: mesh.count }, (_, chip) => {
    const matrix = new Matrix4().fromArray(matrices, 16 * chip);
    const place = new Vector3().setFromMatrixPosition(matrix);
    const colour = new Color().fromArray(colours, 3 * chip);
    return { place, radius: 0.5 * matrix.getMaxScaleOnAxis(), colour, opacity: 1, adds: 0 };
  });
}

/** Rings and balls of light. */
function glowsOf(mesh: Mesh): Spot[] {
  const { color, opacity, blending, vertexColors } = mesh.material as MeshBasicMaterial;
  const adds = Number(blending === AdditiveBlending);
  if (mesh.geometry.type === 'SphereGeometry') {
    const place = new Vector3().setFromMatrixPosition(mesh.matrixWorld);
    return [{ place, radius: mesh.matrixWorld.getMaxScaleOnAxis(), colour: color, opacity, adds }];
  }
  const { position, color: painted } = mesh.geometry.attributes;
  return Array.from({ length: position!.count }, (_, corner) => {
    const colour = color.clone();
    if (vertexColors) colour.multiply(new Color().fromBufferAttribute(painted as never, corner));
    const place = mesh.getVertexPosition(corner, new Vector3()).applyMatrix4(mesh.matrixWorld);
    return { place, radius: 0, colour, opacity: CORNER_LIGHT * opacity, adds };
  });
}

interface Layer {
  readonly name: string;
  readonly order: number;
  readonly spots: readonly Spot[];
}

function spotsOf(mesh: Mesh): Spot[] {
  const puffs = puffsOf(mesh);
  if (puffs.length > 0) return puffs.map(spotOf);
  if (mesh.name === 'chips') return chipsOf(mesh as InstancedMesh);
  const isGlow = mesh.material instanceof MeshBasicMaterial && mesh.material.transparent;
  return isGlow && !(mesh instanceof InstancedMesh) ? glowsOf(mesh) : [];
}

/** In the order of their drawing. */
function layersIn(scene: Object3D, without = ''): Layer[] {
  const layers: Layer[] = [];
  scene.updateMatrixWorld();
  scene.traverseVisible((node) => {
    const mesh = node as Mesh;
    if (!mesh.isMesh || (without && mesh.name === without)) return;
    const { name, renderOrder: order } = mesh;
    layers.push({ name: name || `layer ${order}`, order, spots: spotsOf(mesh) });
  });
  return layers.sort((a, b) => a.order - b.order);
}

/** The columns of `airMeans`. */
export const AIR_MEANS = ['count', 'red', 'green', 'blue', 'thick', 'wide', 'east', 'up', 'south'];

/** How many spots each layer of the air has within so many m of a place, and what they are like in the mean. */
export function airMeans(scene: Object3D, foot: Vector3, reach = 60): [layer: string, means: number[]][] {
  const layers = new Map<string, Spot[]>();
  for (const { name, spots } of layersIn(scene)) {
    for (const spot of spots) if (spot.place.distanceTo(foot) < reach) fileUnder(layers, name, spot);
  }
  return [...layers].map(([name, spots]) => {
    const sums = AIR_MEANS.slice(1).map(() => 0);
    for (const { place, radius, colour, opacity } of spots) {
      const traits = [...colour.toArray(), opacity, radius, ...place.clone().sub(foot).toArray()];
      for (const [at, trait] of traits.entries()) sums[at]! += trait / spots.length;
    }
    return [name, [spots.length, ...sums.map((sum) => Number(sum.toFixed(2)) || 0)]];
  });
}

/**
 * What hangs, flies and shines in the air round a place, in letters: how bright it is before a grey sky, and beside it
 * how much redder than blue. It is seen from a little above, with up in the picture where it is at that place. What
 * is `without` by its name hides nothing.
 */
export function airView(
  scene: Object3D,
  foot: Vector3,
  { letter = 0.5, up = UP as Readonly<Vector3>, without = '' } = {},
): string {
  const right = fromLevel(up, 1, 0, 0, new Vector3());
  const upwards = fromLevel(up, 0, 0.94, -0.34, new Vector3());
  const point = letter / ACROSS;
  const light = new Float32Array(3 * WIDTH * HEIGHT).fill(GREY);
  const way = new Vector3();
  const draw = ({ place, radius, streak, colour, opacity, adds, height }: Spot): void => {
    way.subVectors(place, foot);
    const x = WIDTH / 2 + way.dot(right) / point;
    const y = FOOT * HEIGHT - way.dot(upwards) / point;
    const [along, down] = streak ? [streak.dot(right) / point, -streak.dot(upwards) / point] : [0, 0];
    const stretch = Math.hypot(along, down);
    const [cos, sin] = stretch > 0 ? [along / stretch, down / stretch] : [1, 0];
    const size = Math.max(0.8, radius / point);
    const reach = size + stretch;
    for (let row = Math.max(0, Math.ceil(y - reach)); row <= Math.min(HEIGHT - 1, y + reach); row++) {
      for (let column = Math.max(0, Math.ceil(x - reach)); column <= Math.min(WIDTH - 1, x + reach); column++) {
        const [dx, dy] = [column - x, row - y];
        const away = ((dx * cos + dy * sin) / reach) ** 2 + ((dy * cos - dx * sin) / size) ** 2;
        if (away >= 1) continue;
        const over = height === undefined ? 1 : smoothRamp(((height - dy * point) / radius + 0.25) / 0.45);
        const share = opacity * (1 - away) * over;
        const at = 3 * (row * WIDTH + column);
        const { r, g, b } = colour;
        for (const [channel, part] of [r, g, b].entries()) {
          light[at + channel] = light[at + channel]! * (1 - share * (1 - adds)) + part * share;
        }
      }
    }
  };

  for (const { spots } of layersIn(scene, without)) spots.forEach(draw);

  const letterAt = (row: number, column: number): [bright: string, warm: string] => {
    const sums = [0, 0, 0];
    for (let dot = 0; dot < ACROSS * DOWN; dot++) {
      const at = 3 * ((row * DOWN + Math.floor(dot / ACROSS)) * WIDTH + column * ACROSS + (dot % ACROSS));
      for (const channel of [0, 1, 2]) sums[channel]! += Math.min(1, light[at + channel]!) / (ACROSS * DOWN);
    }
    const [red, green, blue] = sums as [number, number, number];
    const bright = 0.3 * red + 0.59 * green + 0.11 * blue;
    const warm = red - blue;
    const isAir = Math.abs(bright - GREY) < 0.02 && Math.abs(warm) < 0.04;
    const ink = (share: number): string => (isAir ? ' ' : INK[Math.floor(clamp(share, 0, 0.999) * INK.length)]!);
    return [ink(bright), ink(warm + 0.2)];
  };
  return Array.from({ length: ROWS }, (_, row) => {
    const letters = Array.from({ length: COLUMNS }, (_, column) => letterAt(row, column));
    return [0, 1]
      .map((side) => letters.map((pair) => pair[side]).join(''))
      .join('   ')
      .trimEnd();
  }).join('\n');
}

/** An effect at several moments, s. */
export function film(moments: readonly number[], play: (seconds: number) => void, look: () => string): string {
  let time = 0;
  const pictures = moments.map((moment) => {
    play(moment - time);
    time = moment;
    return `${moment} s\n${look()}`;
  });
  return pictures.join('\n\n');
}
