import { Color, Light, Matrix4, type Mesh, type MeshStandardMaterial, type Object3D, Triangle, Vector3 } from 'three';
import { getOrMake } from '../../src/math/maps';
import { visitFaces } from './painted-faces';
import { expectKnown } from './picture';
import { readTable, writeTable } from './tables';

/** How much larger or smaller the same things may be, and by how many tenths their looks may differ. */
const [SIZE_SLACK, LOOK_SLACK] = [1.35, 1.01];
/** So far may their middle have moved: a share of their reach, and m. */
const WAY_SLACK = { share: 0.2, least: 6 };
export const TENTHS = ['red', 'green', 'blue', 'glows', 'clear', 'painted', 'casts', 'takes', 'level'] as const;
const METRES = ['x', 'y', 'z', 'reach'] as const;

interface Kind {
  /** Of its faces, m²; lamps count with their strength. */
  size: number;
  /** Sums of the tenths, each by the size of what has them. */
  readonly looks: number[];
  readonly middle: Vector3;
  /** Sum of the squared distances from the world's middle. */
  spread: number;
}

const nameOf = ({ name, parent }: Object3D): string => name || (parent?.parent ? nameOf(parent) : '');

/** What has a number is one of many. Without a name it goes by its paint. */
function kindOf(mesh: Mesh): string {
  const { castShadow, geometry } = mesh;
  const paint = (mesh.material as MeshStandardMaterial).color.getHexString();
  return nameOf(mesh).replace(/\d+/g, '#') || `${geometry.type} ${paint}${castShadow ? ' with shadow' : ''}`;
}

/** Each from 0 to 1, as in `TENTHS`. */
export function looksOf({ material, castShadow, receiveShadow }: Mesh, colour: Color, normal: Vector3): number[] {
  const { emissive, emissiveIntensity = 0, transparent, opacity, map } = material as MeshStandardMaterial;
  const { r, g, b } = new Color().copy(colour).convertLinearToSRGB();
  const glow = emissive ? emissiveIntensity * Math.max(...emissive.toArray()) : 0;
  const traits = [!!map, castShadow, receiveShadow].map(Number);
  return [r, g, b, glow, transparent ? 1 - opacity : 0, ...traits, Math.abs(normal.y)];
}

function kindsIn(scene: Object3D): Map<string, Kind> {
  const kinds = new Map<string, Kind>();
  const add = (name: string, size: number, looks: readonly number[], place: Vector3): void => {
    const kind = getOrMake(kinds, name, () => ({
      ...{ size: 0, looks: TENTHS.map(() => 0), middle: new Vector3(), spread: 0 },
    }));
    kind.size += size;
    for (const [at, look] of looks.entries()) kind.looks[at]! += size * look;
    kind.middle.addScaledVector(place, size);
    kind.spread += size * place.lengthSq();
  };
  scene.updateMatrixWorld();
  const [face, normal, middle] = [new Triangle(), new Vector3(), new Vector3()];
  visitFaces(scene, new Matrix4(), ({ mesh, corners, colour }) => {
    face.set(...corners);
    add(kindOf(mesh), face.getArea(), looksOf(mesh, colour, face.getNormal(normal)), face.getMidpoint(middle));
  });
  scene.traverseVisible((node) => {
    if (!(node instanceof Light)) return;
    const { r, g, b } = node.color.clone().convertLinearToSRGB();
    const looks = [r, g, b, 0, 0, 0, Number(node.castShadow)];
    add(`lamp ${node.type}`, node.intensity, looks, node.getWorldPosition(middle));
  });
  return kinds;
}

/**
 * Tells of each kind of thing that a scene shows how many square metres there are; in tenths its mean colour, how it glows,
 * whether it is clear or has a painted picture, how much of it throws shadows, lies in them and is level; and where it is.
 */
function tableOf(scene: Object3D): string {
  const rows = [...kindsIn(scene)]
    .filter(([, { size }]) => size > 0.5)
    .map(([name, { size, looks, middle, spread }]) => {
      middle.divideScalar(size);
      const reach = Math.sqrt(Math.max(0, spread / size - middle.lengthSq()));
      const tenths = looks.map((sum) => Math.round((10 * sum) / size));
      const metres = [...middle.toArray(), reach].map((value) => Math.round(value) || 0);
      return [name, [Number(size.toPrecision(2)), ...tenths, ...metres]] as const;
    });
  return writeTable(['size', ...TENTHS, ...METRES], rows);
}

function areAlike([size = 0, ...values]: number[], [otherSize = 0, ...others]: number[] = []): boolean {
  const isLarger = size > SIZE_SLACK * otherSize || otherSize > SIZE_SLACK * size;
  const way = Math.max(WAY_SLACK.least, WAY_SLACK.share * (values.at(-1) ?? 0));
  return (
    !isLarger && values.every((value, at) => Math.abs(value - others[at]!) <= (at < TENTHS.length ? LOOK_SLACK : way))
  );
}

/** Compares the things of a whole world with what they have always been. */
export async function expectPaints(name: string, scene: Object3D): Promise<void> {
  const now = tableOf(scene);
  await expectKnown(name, now, (known) => {
    const [kinds, others] = [readTable(now), readTable(known)];
    return kinds.size === others.size && [...kinds].every(([kind, values]) => areAlike(values, others.get(kind)));
  });
}
