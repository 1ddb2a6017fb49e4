import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  Euler,
  ExtrudeGeometry,
  LatheGeometry,
  Matrix4,
  Quaternion,
  Shape,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import type { AmmoId } from '../../catalogues/ids';
import type { RoundShape } from '../../catalogues/round-skins';

/** What a part of a round is made of. Shell, nose, accent, hot and flame look different in each round skin. */
export type RoundMaterial = 'shell' | 'nose' | 'steel' | 'copper' | 'accent' | 'nozzle' | 'hot' | 'flame';

/** All parts of one material: a round of twenty parts takes seven draws. */
export type RoundGeometry = ReadonlyMap<RoundMaterial, BufferGeometry>;

interface Placement {
  x?: number;
  y?: number;
  z?: number;
  scale?: readonly [number, number, number];
  /** Turns about the part's own x, y and z, rad. */
  turn?: readonly [number, number, number];
  /** Turn of the placed part about the round's axis, rad. */
  around?: number;
}

const QUARTER = Math.PI / 2;
const ROUND_AXIS = new Vector3(0, 0, 1);

/** Gathers the parts of a round whose nose points along +z; lengths in m. */
class RoundParts {
  private readonly parts = new Map<RoundMaterial, BufferGeometry[]>();

  add(material: RoundMaterial, geometry: BufferGeometry, placement: Placement = {}): this {
    const { x = 0, y = 0, z = 0, scale = [1, 1, 1], turn = [0, 0, 0], around = 0 } = placement;
    const matrix = new Matrix4().compose(
      new Vector3(x, y, z),
      new Quaternion().setFromEuler(new Euler(...turn)),
      new Vector3(...scale),
    );
    if (around) matrix.premultiply(new Matrix4().makeRotationAxis(ROUND_AXIS, around));
    // Extruded shapes come without an index; parts of one material must be alike.
    const part = (geometry.index ? geometry.toNonIndexed() : geometry.clone()).applyMatrix4(matrix);
    if (scale[0] * scale[1] * scale[2] < 0) turnInsideOut(part);
    this.parts.set(material, [...(this.parts.get(material) ?? []), part]);
    return this;
  }

  /** A cylinder round the axis, `front` wide at its +z end and `back` wide at its −z end. */
  ring(material: RoundMaterial, front: number, back: number, length: number, z: number): this {
    return this.add(material, new CylinderGeometry(front, back, length, 24).rotateX(QUARTER), { z });
  }

  box(material: RoundMaterial, scale: readonly [number, number, number], placement: Placement): this {
    return this.add(material, new BoxGeometry(), { ...placement, scale });
  }

  merge(): RoundGeometry {
    const merged = new Map<RoundMaterial, BufferGeometry>();
    for (const [material, parts] of this.parts) merged.set(material, mergeGeometries(parts));
    return merged;
  }
}

/** A mirrored part keeps its outside out. */
function turnInsideOut(geometry: BufferGeometry): void {
  for (const attribute of Object.values(geometry.attributes)) {
    const { array, itemSize } = attribute;
    for (let corner = 0; corner < array.length; corner += 3 * itemSize) {
      for (let item = 0; item < itemSize; item++) {
        const second = corner + itemSize + item;
        const third = corner + 2 * itemSize + item;
        [array[second], array[third]] = [array[third]!, array[second]!];
      }
    }
  }
}

function wing(): BufferGeometry {
  const outline = new Shape([
    new Vector2(0, 0.3),
    new Vector2(1.1, -0.35),
    new Vector2(1.15, -0.78),
    new Vector2(0, -0.5),
  ]);
  return new ExtrudeGeometry(outline, {
    depth: 0.045,
    steps: 1,
    bevelSegments: 1,
    bevelSize: 0.018,
    bevelThickness: 0.015,
  }).rotateX(QUARTER);
}

function petal(): BufferGeometry {
  const outline = new Shape();
  outline.moveTo(0, 0.55).quadraticCurveTo(0.8, 0.3, 0.85, -0.8).quadraticCurveTo(0.4, -0.35, 0, -0.2).closePath();
  const options = { depth: 0.055, steps: 1, curveSegments: 7, bevelEnabled: false };
  return new ExtrudeGeometry(outline, options).rotateX(QUARTER);
}

/** The round nose of the slow round: one face looks ahead. */
function dome(radius: number): BufferGeometry {
  const half = new SphereGeometry(radius, 24, 12, 0, 2 * Math.PI, 0, QUARTER);
  const { position, uv } = half.attributes;
  for (let vertex = 0; vertex < (position?.count ?? 0); vertex++) {
    const across = (position?.getX(vertex) ?? 0) / radius;
    const down = (position?.getZ(vertex) ?? 0) / radius;
    uv?.setXY(vertex, 0.25 + 0.22 * across, 0.5 - 0.5 * down);
  }
  return half.rotateX(QUARTER);
}

const PEAR_PROFILE = [
  [0, -0.9],
  [0.42, -0.8],
  [0.62, -0.5],
  [0.64, -0.2],
  [0.5, 0.15],
  [0.3, 0.45],
  [0.25, 0.68],
  [0, 0.76],
] as const;

function pear(): RoundGeometry {
  const profile = PEAR_PROFILE.map(([radius, height]) => new Vector2(radius, height));
  // The half sphere begins a quarter turn on, so that its faces look out to the sides like everybody else's.
  const face = new SphereGeometry(0.65, 24, 12, QUARTER, 2 * Math.PI, 0, QUARTER);
  return new RoundParts()
    .add('shell', new LatheGeometry(profile, 24).rotateX(QUARTER))
    .ring('copper', 0.09, 0.11, 0.27, 0.86)
    .add('accent', new SphereGeometry(1, 10, 5), {
      x: 0.23,
      z: 0.85,
      scale: [0.32, 0.055, 0.14],
      turn: [0, -0.4, 0],
    })
    .add('nose', face.rotateX(QUARTER), { z: -0.2 })
    .ring('steel', 0.59, 0.59, 0.035, -0.62)
    .ring('steel', 0.59, 0.59, 0.035, -0.37)
    .merge();
}

interface Measures {
  /** Radius. */
  r: number;
  /** Length over all. */
  L: number;
  /** Length of the body between nose and tail. */
  B: number;
}

/** What tells the types apart beyond their proportions. */
const extras: Partial<Record<AmmoId, (parts: RoundParts, measures: Measures) => void>> = {
  he(parts, { r, B }) {
    for (const side of [-1, 1]) {
      parts.add('shell', wing(), { x: 0.8 * r * side, z: -0.05, scale: [side, 1, 1], turn: [0, 0, 0.09 * side] });
    }
    parts.box('nozzle', [0.36, 0.16, 0.55], { y: -0.96 * r, z: -0.22 });
    parts.box('steel', [0.4, 0.2, 0.08], { y: -0.96 * r, z: -0.54 });
    for (let ring = 0; ring < 3; ring++) {
      const radius = r * (1.04 + 0.005 * ring);
      parts.ring('steel', radius, radius, 0.025, -0.4 * B + 0.11 * ring);
    }
  },

  lob(parts, { r }) {
    for (let ring = 0; ring < 3; ring++) parts.ring('steel', 1.02 * r, 1.02 * r, 0.045, -0.28 + 0.17 * ring);
  },

  needle(parts, { r, L }) {
    parts.ring('steel', 0.055, 0.75 * r, 0.38 * L, 0.33 * L);
    for (const z of [-0.3, -0.1, 0.1]) parts.ring('copper', 1.04 * r, 1.04 * r, 0.025, z);
  },

  breach(parts, { r, L, B }) {
    parts.ring('copper', 1.12 * r, 1.12 * r, 0.2, 0.5 * B + 0.2 * L);
    // The fuse covers the tip of the nose, which would poke through the flat head.
    parts.ring('steel', 0.06, 0.09, 0.06, 0.5 * B + 0.2 * L + 0.12);
    for (let lug = 0; lug < 4; lug++) {
      const angle = lug * QUARTER;
      parts.box('steel', [0.1, 0.1, 0.32], {
        x: 0.83 * r * Math.sin(angle),
        y: 0.83 * r * Math.cos(angle),
        z: 0.42 * L,
      });
    }
  },

  /** The skirt and clapper of the little bell that its name promises. */
  clusterlet(parts, { r, L, B }) {
    parts.ring('copper', 1.02 * r, 1.6 * r, 0.3 * B, -0.12 * B);
    parts.ring('steel', 1.65 * r, 1.65 * r, 0.03, -0.28 * B);
    parts.add('steel', new SphereGeometry(0.45 * r, 10, 8), { z: -0.5 * B - 0.2 * L });
  },

  incendiary(parts, { r }) {
    for (let ring = 0; ring < 4; ring++) parts.ring('copper', 1.04 * r, 1.04 * r, 0.07, -0.38 + 0.22 * ring);
    parts.box('hot', [0.13, 0.04, 0.65], { y: 0.98 * r });
  },

  rocket(parts, { r }) {
    for (const side of [-1, 1]) {
      parts.add('shell', wing(), {
        x: 0.75 * r * side,
        z: -0.15,
        scale: [0.85 * side, 0.9, 0.8],
        turn: [0, 0, 0.12 * side],
      });
    }
    parts.box('accent', [0.055, 0.7, 0.9], { y: 1.45 * r, z: -0.25, turn: [-0.35, 0, 0] });
  },

  petal(parts, { r }) {
    for (let arm = 0; arm < 6; arm++) {
      const around = (arm * Math.PI) / 3;
      parts.add(arm % 2 ? 'shell' : 'accent', petal(), { x: 0.6 * r, z: -0.05, around });
      parts.add('steel', new ConeGeometry(0.035, 0.85, 6).rotateX(-QUARTER), { x: 1.08 * r, z: -1.22, around });
    }
  },

  cluster(parts, { r, B }) {
    for (let stave = 0; stave < 7; stave++) {
      const angle = (2 * Math.PI * stave) / 7;
      parts.box(stave % 2 ? 'accent' : 'shell', [0.14, 0.08, 0.78 * B], {
        x: 0.97 * r * Math.cos(angle),
        y: 0.97 * r * Math.sin(angle),
        z: -0.1,
        turn: [0, 0, angle - QUARTER],
      });
    }
    parts.ring('steel', 1.09 * r, 1.09 * r, 0.12, -0.38 * B);
    parts.ring('accent', 1.09 * r, 1.09 * r, 0.12, 0.36 * B);
  },
};

const FLAMING: readonly AmmoId[] = ['he', 'rocket', 'petal', 'cluster'];

function addNose(parts: RoundParts, id: AmmoId, { r, L, B }: Measures): void {
  if (id === 'petal') parts.add('nose', dome(r), { z: 0.5 * B - 0.04 * L });
  else if (id === 'cluster') parts.ring('nose', 0, r, 0.2 * L, 0.5 * B + 0.06 * L);
  else parts.ring('nose', 0, r, 0.3 * L, 0.5 * B + 0.11 * L);
}

function addTail(parts: RoundParts, id: AmmoId, { r, L, B }: Measures): void {
  parts.ring('nozzle', 0.72 * r, r, 0.12 * L, -0.5 * B - 0.1 * L);
  parts.ring('hot', 0.43 * r, 0.43 * r, 0.04, -0.5 * B - 0.12 * L);
  parts.add('steel', new TorusGeometry(0.65 * r, 0.055 * r, 8, 24), { z: -0.5 * B - 0.162 * L });

  const fins = id === 'dart' || id === 'needle' ? 6 : 4;
  const thickness = id === 'buck' ? 0.035 : 0.05;
  const height = r * (id === 'he' ? 1.9 : 1.5);
  // Pellets are kept on their way by fins set like a screw.
  const pitch = id === 'buck' ? 0.55 : 0;
  for (let fin = 0; fin < fins; fin++) {
    const around = (2 * Math.PI * fin) / fins;
    parts.box('accent', [thickness, height, 0.24 * L], { y: 1.1 * r, z: -0.3 * L, turn: [-0.17, pitch, 0], around });
  }
}

/** The parts of a round, merged by material. */
export function roundGeometry(id: AmmoId, { length: L, radius: r }: RoundShape): RoundGeometry {
  if (id === 'pear') return pear();
  const measures: Measures = { r, L, B: 0.58 * L };
  const { B } = measures;
  const parts = new RoundParts().ring('shell', r, r, B, -0.04 * L);
  addNose(parts, id, measures);
  addTail(parts, id, measures);
  const band = id === 'ap' ? 'copper' : 'accent';
  for (const z of [-0.36 * B, 0.32 * B]) parts.ring(band, 1.075 * r, 1.075 * r, 0.08, z);
  extras[id]?.(parts, measures);
  if (FLAMING.includes(id)) {
    const flame = new ConeGeometry(0.38 * r, 0.75, 16).rotateX(-QUARTER);
    parts.add('flame', flame, { z: 0 });
  }
  return parts.merge();
}

/** Where the flame's middle sits, so that it can stretch about it. */
export function flamePlace({ length: L }: RoundShape): number {
  return -0.5 * 0.58 * L - 0.16 * L - 0.32;
}
