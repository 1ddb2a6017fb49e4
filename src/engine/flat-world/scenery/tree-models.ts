/*
 * Grows the meshes of one tree from a species, a height and a stream of random numbers. The
 * builder makes the trunk first, the species' own recipe then adds crowns, branches and bark, and
 * the roots come last. Each mesh joins one group and takes its size from its scale, since the
 * geometries are shared between trees. Crown shades and birch marks draw from the stream as they
 * are made, so the same stream and calls give the same tree.
 */
import { type BufferGeometry, Color, Group, Mesh, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import type { RandomStream } from '../../../math/random-streams';
import type { Triple } from '../../../math/vectors';
import { addDetailBox, addDetailStrut } from '../../../models/details/detail-boxes';
import type { FragmentMarks } from '../../contracts/fragment-marks';
import { structureMaterial } from '../../structures/model/structure-geometry';
import { NATURE_GEOMETRIES } from './nature-geometries';
import type { TreeSpecies } from './tree-species';

export interface TreeModel {
  /** Stands on the tree's base; its children are the meshes, the trunk first. */
  g: Group;
  trunk: Mesh;
  crowns: Mesh[];
  branches: Mesh[];
  /** Of the trunk, m. */
  width: number;
  /** Up to here it is solid, m. */
  woodHeight: number;
  species: TreeSpecies;
  height: number;
}

interface TreeModelOptions {
  species: TreeSpecies;
  /** m */
  height: number;
  /** Draws for every crown and bark mark; a dead tree needs none. */
  random: RandomStream;
  biome?: string;
}

const { trunk: trunkForm, crown, cone, frond } = NATURE_GEOMETRIES;

/** How deep the trunk reaches below its base, so that no slope bares its end; m. */
const ROOT_DEPTH = 1.8;
const WOOD = 0x65503a;
const woodColours: Partial<Record<TreeSpecies, number>> = { birch: 0xe3dfca, palm: 0x887352 };
/**
 * In m. They do not grow with the height: an oak is 1.35 wide at 7 m and at 14 m alike.
 */
const widths: Partial<Record<TreeSpecies, number>> = { oak: 1.35, birch: 0.65, dead: 0.7 };
const USUAL_WIDTH = 0.88;
const FROST = 0xb8d2cd;
const leafColours: Readonly<Record<TreeSpecies, number>> = {
  birch: 0x7e9b48,
  oak: 0x4b7947,
  pine: 0x526e42,
  spruce: 0x356046,
  willow: 0x719552,
  poplar: 0x64954d,
  cypress: 0x3e6550,
  palm: 0x5b8751,
  dead: WOOD,
};

/** Puts the parts of one tree together. Sizes and places of crowns and branches are given in tree heights. */
class TreeBuilder {
  readonly g = new Group();
  readonly trunk: Mesh;
  readonly crowns: Mesh[] = [];
  readonly branches: Mesh[] = [];
  readonly width: number;
  readonly woodHeight: number;
  private readonly wood: number;
  private readonly leaves: Color;

  constructor(
    readonly height: number,
    readonly random: RandomStream,
    species: TreeSpecies,
    biome?: string,
  ) {
    this.wood = woodColours[species] ?? WOOD;
    this.leaves = new Color(biome === 'arctic' ? FROST : leafColours[species]);
    this.width = widths[species] ?? USUAL_WIDTH;
    // A cypress trunk ends at 0.7 of the height, inside the cone that its recipe sets round it, so
    // woodHeight and height differ for this species alone.
    this.woodHeight = species === 'cypress' ? 0.7 * height : height;
    this.trunk = this.mesh(trunkForm, this.wood, { debrisDensity: 260, fragmentRole: 'structural' });
    // The trunk runs from ROOT_DEPTH below the base up to woodHeight. For 10 m of wood it is 11.8
    // long with its middle at 4.1, so it spans -1.8 to 10; scale and position must change
    // together.
    this.trunk.scale.set(this.width, this.woodHeight + ROOT_DEPTH, this.width);
    this.trunk.position.y = (this.woodHeight - ROOT_DEPTH) / 2;
  }

  leaf(size: Readonly<Triple>, place: Readonly<Triple>, form: BufferGeometry = crown): Mesh {
    // One draw picks one of four shades: 0.88, 0.945, 1.01 or 1.075. A draw of 0.6 gives
    // floor(2.4) = 2, hence 1.01.
    const shade = 0.88 + 0.065 * Math.floor(4 * this.random());
    const colour = new Color().copy(this.leaves).multiplyScalar(shade).getHex();
    const mesh = this.mesh(form, colour, { fragmentRole: 'cosmetic' }, form === frond);
    mesh.scale.fromArray(size).multiplyScalar(this.height);
    mesh.position.fromArray(place).multiplyScalar(this.height);
    this.crowns.push(mesh);
    return mesh;
  }

  /**
   * Stretches the trunk's form between two points given in tree heights, while the thickness stays
   * in m. The points must differ, since the way is divided by its length.
   */
  branch(from: Readonly<Triple>, to: Readonly<Triple>, thickness = 0.18): void {
    const start = new Vector3(...from).multiplyScalar(this.height);
    const way = new Vector3(...to).multiplyScalar(this.height).sub(start);
    const length = way.length();
    const mesh = this.mesh(trunkForm, this.wood, { debrisDensity: 230 });
    mesh.scale.set(thickness, length, thickness);
    // Needs the way at full length, so it comes before divideScalar, which shortens that same
    // vector to 1 for the rotation.
    mesh.position.copy(start).addScaledVector(way, 0.5);
    mesh.quaternion.setFromUnitVectors(UP, way.divideScalar(length));
    this.branches.push(mesh);
  }

  /** A box on the bark: places are in m from the trunk's middle, `level` in tenths of the height. */
  bark(colour: number, size: Readonly<Triple>, level: number, z = 0): void {
    addDetailBox(this.trunk, colour, size, [0, level * this.height, z]);
  }

  /**
   * Two struts, one to each side, slant down from the trunk. With 10 m of wood the trunk's middle
   * is at 4.1, so they run from 0.6 above the base to 0.4 below it.
   */
  roots(): void {
    const { height, width } = this;
    for (const side of [-1, 1]) {
      const end: Triple = [side * 0.6 * width, -0.45 * height, 0.3 * width];
      addDetailStrut(this.trunk, this.wood, [0, -0.35 * height, 0], end, 0.22);
    }
  }

  private mesh(form: BufferGeometry, colour: number, marks: FragmentMarks, doubleSided = false): Mesh {
    const mesh = new Mesh(form, structureMaterial(colour, doubleSided));
    Object.assign(mesh.userData, marks);
    mesh.castShadow = true;
    mesh.receiveShadow = true;
    this.g.add(mesh);
    return mesh;
  }
}

/** Crowns, branches and bark of each species. The order of the parts is the order of the draws. */
const grow: Readonly<Record<TreeSpecies, (tree: TreeBuilder) => void>> = {
  spruce(tree) {
    for (let k = 0; k < 4; k++) {
      const width = 0.65 - 0.12 * k;
      tree.leaf([width, 0.42, width], [0, 0.32 + 0.2 * k, 0], cone);
    }
  },
  pine(tree) {
    for (let k = 0; k < 3; k++) {
      const [sin, cos] = heading(2.4 * k);
      tree.leaf([0.6, 0.25, 0.57], [0.13 * sin, 0.75 + 0.075 * k, 0.13 * cos]);
      tree.branch([0, 0.52, 0], [0.23 * sin, 0.78, 0.23 * cos], 0.19);
    }
  },
  oak(tree) {
    for (let k = 0; k < 4; k++) {
      const [sin, cos] = heading(1.8 * k);
      tree.leaf([0.63, 0.52, 0.6], [0.17 * sin, 0.72 + 0.15 * (k % 2), 0.17 * cos]);
    }
    tree.branch([0, 0.4, 0], [0.2, 0.72, 0], 0.35);
    tree.branch([0, 0.42, 0], [-0.22, 0.7, 0.1], 0.3);
  },
  birch(tree) {
    for (let k = 0; k < 3; k++) {
      tree.leaf([0.36, 0.4, 0.38], [0.12 * (k - 1), 0.75 + 0.18 * (k % 2), 0.08 * (k - 1)]);
    }
    for (let k = 0; k < 7; k++) {
      // Drawn after the three crowns, so a birch takes ten draws in all; each mark is 0.09 to 0.19
      // m tall.
      const size: Triple = [0.72 * tree.width, 0.09 + 0.1 * tree.random(), 0.025];
      tree.bark(0x424842, size, 0.105 * (k - 3), 0.42 * tree.width);
    }
    tree.branch([0, 0.35, 0], [0.2, 0.8, -0.08], 0.13);
  },
  willow(tree) {
    tree.leaf([0.7, 0.28, 0.65], [0, 0.88, 0]);
    for (let k = 0; k < 6; k++) {
      const [sin, cos] = heading((k * Math.PI) / 3);
      tree.leaf([0.2, 0.56, 0.21], [0.26 * sin, 0.62, 0.26 * cos]);
    }
  },
  poplar(tree) {
    for (let k = 0; k < 3; k++) {
      const width = 0.3 - 0.035 * k;
      tree.leaf([width, 0.52, width], [0, 0.5 + 0.25 * k, 0]);
    }
  },
  cypress(tree) {
    tree.leaf([0.27, 1, 0.27], [0, 0.6, 0], cone);
  },
  palm(tree) {
    for (let k = 0; k < 7; k++) {
      const turn = (2 * Math.PI * k) / 7;
      const [sin, cos] = heading(turn);
      // At turn 0 the heading is +z, and a turn about y carries +z to (sin, cos) in x and z. The
      // frond's long side, 0.65 in z, therefore points away from the trunk.
      tree.leaf([0.3, 0.48, 0.65], [0.25 * sin, 0.93, 0.25 * cos], frond).rotation.y = turn;
    }
    const ring: Triple = [1.02 * tree.width, 0.06, 1.02 * tree.width];
    for (let k = 0; k < 8; k++) tree.bark(0x594d3b, ring, 0.1 * (k - 3));
  },
  dead(tree) {
    for (let k = 0; k < 4; k++) {
      const [sin, cos] = heading(2.1 * k);
      const level = 0.09 * k;
      tree.branch([0, 0.4 + level, 0], [0.25 * sin, 0.65 + level, 0.25 * cos], 0.18 - 0.018 * k);
    }
  },
};

/**
 * Taken as x and z, so angle 0 looks along +z. Being called only while a tree grows, it may stand
 * below the recipes.
 */
const heading = (angle: number): [sin: number, cos: number] => [Math.sin(angle), Math.cos(angle)];

/** A tree as it is drawn in any world, still without a place in it. */
export function buildTreeModel({ species, height, random, biome }: TreeModelOptions): TreeModel {
  const tree = new TreeBuilder(height, random, species, biome);
  grow[species](tree);
  tree.roots();
  const { g, trunk, crowns, branches, width, woodHeight } = tree;
  return { g, trunk, crowns, branches, width, woodHeight, species, height };
}
