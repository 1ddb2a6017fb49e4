import {
  Color,
  type Light,
  type Material,
  type Mesh,
  type MeshStandardMaterial,
  type Object3D,
  ShaderMaterial,
} from 'three';
import { compileShader } from './compiled-shaders';

/** What three's own lamps and materials are set to. */
const SETTINGS = ['color', 'emissive', 'emissiveIntensity', 'opacity', 'intensity'] as const;
/** What goes on by itself is looked after elsewhere, and the fog belongs to the renderer. */
const CLOCK = /time$|clock|^seconds$|^fog/i;

interface Dial {
  readonly name: string;
  read(): unknown;
  last: string;
}

/** So coarse that nothing moves it but a change that can be seen: by a quarter, and beyond 1 by half of itself. An x tells it from figures that may differ a little. */
function coarse(value: unknown): string {
  if (value instanceof Color) return `#${[...value.getHexString()].filter((_, digit) => digit % 2 === 0).join('')}`;
  if (typeof value !== 'number') return '';
  const size = Math.abs(value);
  return `x${Math.sign(value) * (size > 1 ? 2 ** Math.round(Math.log2(size)) : Math.round(4 * size) / 4)}`;
}

/** A colour that differs by a single step may only sway about the border between two. */
function areAlike(one: string, other: string): boolean {
  if (one === other || !one.startsWith('#')) return one === other;
  const steps = [1, 2, 3].map((digit) =>
    Math.abs(Number.parseInt(one[digit]!, 16) - Number.parseInt(other[digit]!, 16)),
  );
  return steps.reduce((sum, step) => sum + step) < 2;
}

const nameOf = (node: Object3D | null): string => (node ? node.name || nameOf(node.parent) : '');

/** The colours, the glow and the lamps of a scene, and whatever its shaders are told: a picture in greys shows little of it. */
export class Dials {
  private readonly dials: Dial[] = [];
  private readonly known = new Set<Object3D | Material>();

  constructor(scene: Object3D) {
    this.meet(scene);
  }

  /** Takes in what is shown for the first time. */
  meet(scene: Object3D): void {
    const { known } = this;
    const meetOne = (name: string, owner: Object3D | Material): void => {
      if (!known.has(owner)) this.add(name, owner);
      known.add(owner);
    };
    // Pools of flashes and the like are hidden until they are needed.
    scene.traverseVisible((node) => {
      if ((node as Light).isLight) meetOne(`${nameOf(node)} ${node.type}`, node);
      for (const material of [(node as Mesh).material ?? []].flat())
        meetOne(`${nameOf(node)} ${(node as Mesh).geometry?.type ?? node.type}`, material);
    });
  }

  /** What has changed since the last look. */
  changes(): string[] {
    const changes = this.dials.flatMap((dial) => {
      const now = coarse(dial.read());
      if (areAlike(now, dial.last)) return [];
      const change = `${dial.name}: ${dial.last} > ${now}`;
      dial.last = now;
      return change;
    });
    return [...new Set(changes)].sort();
  }

  private add(name: string, owner: Object3D | Material): void {
    const read = (dial: string, get: () => unknown): void => {
      const last = coarse(get());
      if (last) this.dials.push({ name: `${name} ${dial}`, read: get, last });
    };
    if (!(owner instanceof ShaderMaterial)) {
      for (const setting of SETTINGS) read(setting, () => (owner as unknown as Record<string, unknown>)[setting]);
    }
    if (!('isMaterial' in owner)) return;
    for (const [uniform, told] of Object.entries(compileShader(owner).uniforms)) {
      if (!CLOCK.test(uniform)) read(uniform, () => told.value);
    }
  }
}

/** The clocks of the shaders, and the textures that slide. */
export class Clocks {
  private readonly clocks: { readonly name: string; readonly read: () => string; readonly first: string }[] = [];

  constructor(scene: Object3D) {
    const known = new Set<Material>();
    scene.traverseVisible((node) => {
      for (const material of [(node as Mesh).material ?? []].flat()) {
        if (known.has(material)) continue;
        known.add(material);
        const add = (name: string, read: () => string) =>
          this.clocks.push({ name: `${nameOf(node)} ${name}`, read, first: read() });
        const { map } = material as MeshStandardMaterial;
        if (map) add('map', () => map.offset.toArray().join());
        for (const [uniform, told] of Object.entries(compileShader(material).uniforms)) {
          if (/time$|clock/i.test(uniform)) add(uniform, () => String(told.value));
        }
      }
    });
  }

  /** What has gone on by itself since. */
  running(): string[] {
    return [...new Set(this.clocks.filter(({ read, first }) => read() !== first).map(({ name }) => name))].sort();
  }
}
