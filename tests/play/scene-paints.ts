import { Color, Matrix4, type Mesh, type MeshStandardMaterial, type Object3D, Triangle } from 'three';
import { getOrMake } from '../../src/math/maps';
import { visitFaces } from './painted-faces';
import { expectKnown } from './picture';

/** How much larger or smaller the same things may be, and by how many tenths their looks may differ. */
const [SIZE_SLACK, LOOK_SLACK] = [1.35, 1.01];
const TRAITS = ['red', 'green', 'blue', 'glows', 'clear', 'painted', 'casts', 'takes'] as const;

/** Sums over its faces, each by its area. */
interface Looks {
  area: number;
  readonly traits: number[];
}

const nameOf = ({ name, parent }: Object3D): string => name || (parent?.parent ? nameOf(parent) : '');

/** What has a number is one of many. Without a name it goes by its paint. */
function kindOf(mesh: Mesh): string {
  const { castShadow, geometry } = mesh;
  const paint = (mesh.material as MeshStandardMaterial).color.getHexString();
  return nameOf(mesh).replace(/\d+/g, '#') || `${geometry.type} ${paint}${castShadow ? ' with shadow' : ''}`;
}

function looksOf({ material, castShadow, receiveShadow }: Mesh, colour: Color): number[] {
  const { emissive, emissiveIntensity = 0, transparent, opacity, map } = material as MeshStandardMaterial;
  const { r, g, b } = new Color().copy(colour).convertLinearToSRGB();
  const glow = emissive ? emissiveIntensity * Math.max(...emissive.toArray()) : 0;
  return [r, g, b, glow, transparent ? 1 - opacity : 0, Number(!!map), Number(castShadow), Number(receiveShadow)];
}

/**
 * Tells of each kind of thing that a scene shows how many square metres there are, and in tenths its mean colour, how it
 * glows, whether it is clear or has a painted picture, and how much of it throws shadows and lies in them.
 */
function tableOf(scene: Object3D): string {
  const kinds = new Map<string, Looks>();
  const face = new Triangle();
  scene.updateMatrixWorld();
  visitFaces(scene, new Matrix4(), ({ mesh, corners, colour }) => {
    const looks = getOrMake(kinds, kindOf(mesh), () => ({ area: 0, traits: TRAITS.map(() => 0) }));
    const area = face.set(...corners).getArea();
    looks.area += area;
    for (const [at, value] of looksOf(mesh, colour).entries()) looks.traits[at]! += area * value;
  });
  const lines = [...kinds]
    .filter(([, { area }]) => area > 0.5)
    .map(([kind, { area, traits }]) => {
      const tenths = traits.map((sum) => String(Math.round((10 * sum) / area)).padStart(8));
      return `${kind.slice(0, 39).padEnd(40)}${`${Number(area.toPrecision(2))}`.padStart(9)}${tenths.join('')}`;
    });
  const head = `${''.padEnd(40)}${'m²'.padStart(9)}${TRAITS.map((trait) => trait.padStart(8)).join('')}`;
  return [head, ...lines.sort()].join('\n');
}

const readTable = (table: string): Map<string, number[]> =>
  new Map(
    table
      .split('\n')
      .slice(1)
      .map((line) => [line.slice(0, 40), line.slice(40).trim().split(/\s+/).map(Number)]),
  );

function areAlike([area = 0, ...traits]: number[], [otherArea = 0, ...others]: number[] = []): boolean {
  const isLarger = area > SIZE_SLACK * otherArea || otherArea > SIZE_SLACK * area;
  return !isLarger && traits.every((trait, at) => Math.abs(trait - others[at]!) < LOOK_SLACK);
}

export async function expectPaints(name: string, scene: Object3D): Promise<void> {
  const now = tableOf(scene);
  await expectKnown(name, now, (known) => {
    const [kinds, others] = [readTable(now), readTable(known)];
    return kinds.size === others.size && [...kinds].every(([kind, looks]) => areAlike(looks, others.get(kind)));
  });
}
