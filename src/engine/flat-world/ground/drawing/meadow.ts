import {
  BufferAttribute,
  Color,
  DoubleSide,
  DynamicDrawUsage,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  Matrix4,
  Mesh,
  MeshLambertMaterial,
  type Object3D,
  type PerspectiveCamera,
  Vector3,
  Vector4,
} from 'three';
import type { QualityLevel } from '../../../../catalogues/ids';
import { lcgRandom } from '../../../../math/random-streams';
import { smoothRamp } from '../../../../math/scalars';
import { editShaders } from '../../../../models/kit/patch-shader';
import { sendFirst, sendRange } from '../../../../models/kit/send-first';
import { VIEW_STEP, WideView } from '../../../../models/kit/wide-view';
import { BARE_FLAG, KIND_MASK } from '../ground-faces';
import { GROUND_KINDS } from '../ground-materials';
import { groundNoise, latticeHash } from '../ground-noise';
import { gridFace } from '../height-grid';
import type { MappedLand } from './land-map';
import { paintAsLand } from './land-paint';
import { FLAT_SPACE } from './map-space';
import {
  MEADOW_FRAGMENT_PARS,
  MEADOW_LIGHT,
  MEADOW_NORMAL,
  MEADOW_PAINT,
  MEADOW_PARS,
  MEADOW_VERTEX,
} from './meadow-shader';

const ROAD_KIND = GROUND_KINDS.indexOf('road');
/** Side of the squares in which it grows, m. */
const PLOT = 10;
/** How far it reaches from the camera (m) and how many tufts a plot has room for, by quality level. */
const GROWTH = [
  { reach: 20, tufts: 60 },
  { reach: 32, tufts: 110 },
  { reach: 46, tufts: 170 },
] as const;
/** No grass so close over the water, m. */
const SHORE = 0.45;
/** Least upward share of the ground's normal. */
const STEEPEST = 0.74;
/** A track presses everything down this far from its middle, m. */
const TREAD = 0.55;
const PRESSED = 0.14;
/** Share of the tufts in thick grass that flower. */
const FLOWERS = 0.09;

const colour = new Color();

/** Four numbers of each tuft in each buffer. */
interface Tufts {
  /** Its foot and its size; nothing grows where that is 0. */
  readonly places: InstancedBufferAttribute;
  /** Its colour, and what flowers. */
  readonly paints: InstancedBufferAttribute;
  /** The ground's lean under it, and its own turn. */
  readonly turns: InstancedBufferAttribute;
}

const foot = new Vector3();
const middle = new Vector3();

function makeTufts(count: number): Tufts {
  return {
    places: new InstancedBufferAttribute(new Float32Array(count * 4), 4),
    paints: new InstancedBufferAttribute(new Uint8Array(count * 4), 4, true),
    turns: new InstancedBufferAttribute(new Int8Array(count * 4), 4, true),
  };
}

/**
 * Grass and flowers round the camera, in one draw. The plots lie on a ring buffer in both directions: one that falls
 * behind the camera makes room for one ahead. Of what has grown there, only what may come into the picture is drawn.
 * Nothing of it can be hit or driven against. All places are the map's.
 */
export class Meadow {
  readonly mesh: Mesh<InstancedBufferGeometry, MeshLambertMaterial>;
  private readonly eye = { value: new Vector4() };
  private readonly time = { value: 0 };
  private level: QualityLevel | undefined;
  /** Plots along a side of the ring. */
  private side = 0;
  private tufts = 0;
  /** Column and row of the plot that each place of the ring holds. */
  private plots = new Int32Array(0);
  private column = Number.NaN;
  private row = Number.NaN;
  private grown = makeTufts(0);
  private shown = makeTufts(0);
  /** Of each tuft that has grown: its number among the shown ones, or -1. */
  private shownAs = new Int32Array(0);
  private readonly view = new WideView();
  private hasChanged = false;

  /** `covered` tells where something stands or lies; `tankFrame` is kept up for the ground, which shares it. */
  constructor(
    scene: Object3D,
    private readonly seed: number,
    private readonly ground: MappedLand,
    private readonly covered: (x: number, z: number) => boolean,
    private readonly tankFrame = new Matrix4(),
    private readonly space = FLAT_SPACE,
  ) {
    this.mesh = new Mesh(tuftForm(), this.createMaterial());
    this.mesh.name = 'meadow';
    this.mesh.receiveShadow = true;
    this.mesh.frustumCulled = false;
    this.mesh.userData.visualOnly = true;
    scene.add(this.mesh);
    this.resize(0);
  }

  /** Grows what has come near an eye, and shows what its camera may see of it. */
  update(eye: Vector3, quality: QualityLevel, camera: PerspectiveCamera): void {
    if (quality !== this.level) this.resize(quality);
    const { reach } = GROWTH[quality];
    this.eye.value.set(eye.x, eye.y, eye.z, reach);
    this.follow(eye);
    if (this.hasChanged || !this.view.holds(camera)) this.show(eye, reach, camera);
  }

  private follow(eye: Vector3): void {
    const column = Math.floor(eye.x / PLOT);
    const row = Math.floor(eye.z / PLOT);
    if (column === this.column && row === this.row) return;
    this.column = column;
    this.row = row;
    const before = (this.side - 1) >> 1;
    for (let j = row - before; j < row - before + this.side; j++) {
      for (let i = column - before; i < column - before + this.side; i++) {
        const place = this.placeOf(i, j);
        if (this.plots[place * 2] === i && this.plots[place * 2 + 1] === j) continue;
        this.plots[place * 2] = i;
        this.plots[place * 2 + 1] = j;
        this.grow(place, i, j);
      }
    }
  }

  /** `seconds` of any steady clock move the wind; the grass gives way to the tank. */
  sway(seconds: number, tank: Pick<Object3D, 'matrixWorld'>): void {
    this.time.value = seconds;
    this.tankFrame.copy(tank.matrixWorld).invert();
  }

  /** Until the next `sway` no hull shades the ground: it lies far over every place. */
  liftHull(): void {
    this.tankFrame.makeTranslation(0, -1000, 0);
  }

  /** A track has passed there. The grass gets up again once nobody sees it. */
  press(x: number, z: number): void {
    const [column, row] = [Math.floor(x / PLOT), Math.floor(z / PLOT)];
    const place = this.placeOf(column, row);
    if (this.plots[place * 2] !== column || this.plots[place * 2 + 1] !== row) return;
    const { grown, shown, shownAs } = this;
    for (let tuft = place * this.tufts; tuft < (place + 1) * this.tufts; tuft++) {
      const size = grown.places.getW(tuft);
      if (size <= PRESSED) continue;
      if ((grown.places.getX(tuft) - x) ** 2 + (grown.places.getZ(tuft) - z) ** 2 > TREAD * TREAD) continue;
      grown.places.setW(tuft, PRESSED);
      if (shownAs[tuft] === -1) continue;
      shown.places.setW(shownAs[tuft]!, PRESSED);
      sendRange(shown.places, shownAs[tuft]!, 1);
    }
  }

  /** The grid points of this rectangle, both ends included, have moved. */
  changed(i0: number, i1: number, j0: number, j1: number): void {
    const { cell, half, halfZ } = this.ground;
    for (let place = 0; place < this.side * this.side; place++) {
      const west = this.plots[place * 2]! * PLOT;
      const north = this.plots[place * 2 + 1]! * PLOT;
      const isApart =
        west > (i1 + 1) * cell - half ||
        west + PLOT < (i0 - 1) * cell - half ||
        north > (j1 + 1) * cell - halfZ ||
        north + PLOT < (j0 - 1) * cell - halfZ;
      if (!isApart) this.grow(place, this.plots[place * 2]!, this.plots[place * 2 + 1]!);
    }
  }

  private placeOf(column: number, row: number): number {
    const { side } = this;
    return (((row % side) + side) % side) * side + (((column % side) + side) % side);
  }

  private resize(quality: QualityLevel): void {
    const { reach, tufts } = GROWTH[quality];
    this.level = quality;
    this.tufts = tufts;
    this.side = 2 * Math.ceil(reach / PLOT) + 1;
    this.plots = new Int32Array(this.side * this.side * 2).fill(Number.MIN_SAFE_INTEGER);
    this.column = this.row = Number.NaN;
    const count = this.side * this.side * tufts;
    const { geometry } = this.mesh;
    geometry.dispose();
    this.grown = makeTufts(count);
    this.shown = makeTufts(count);
    this.shownAs = new Int32Array(count);
    const { places, paints, turns } = this.shown;
    for (const attribute of [places, paints, turns]) attribute.setUsage(DynamicDrawUsage);
    geometry.setAttribute('tuft', places);
    geometry.setAttribute('tuftPaint', paints);
    geometry.setAttribute('tuftTurn', turns);
    geometry.instanceCount = 0;
  }

  /** Packs what is near and in view. */
  private show(eye: Vector3, reach: number, camera: PerspectiveCamera): void {
    const { grown, shown, shownAs, tufts, view } = this;
    const { places } = grown;
    const within = (reach + VIEW_STEP) ** 2;
    let count = 0;
    view.follow(camera);
    shownAs.fill(-1);
    for (let tuft = 0; tuft < shownAs.length; tuft++) {
      if (tuft % tufts === 0 && !this.isInView(tuft / tufts)) {
        tuft += tufts - 1;
        continue;
      }
      if (places.getW(tuft) === 0 || foot.fromBufferAttribute(places, tuft).distanceToSquared(eye) > within) continue;
      shown.places.copyAt(count, places, tuft);
      shown.paints.copyAt(count, grown.paints, tuft);
      shown.turns.copyAt(count, grown.turns, tuft);
      shownAs[tuft] = count++;
    }
    for (const buffer of [shown.places, shown.paints, shown.turns]) sendFirst(buffer, count);
    this.mesh.geometry.instanceCount = count;
    this.hasChanged = false;
  }

  /** Round the middle of what grows there: a plot may reach beyond the map, where a place has no point in the world. */
  private isInView(place: number): boolean {
    const { places } = this.grown;
    let growing = 0;
    middle.set(0, 0, 0);
    for (let tuft = place * this.tufts; tuft < (place + 1) * this.tufts; tuft++) {
      if (places.getW(tuft) === 0) continue;
      middle.add(foot.fromBufferAttribute(places, tuft));
      growing++;
    }
    if (growing === 0) return false;
    const { x, y, z } = middle.divideScalar(growing);
    return this.view.shows(this.space.pointAt(x, z, y, middle), 1.2 * PLOT);
  }

  private grow(place: number, column: number, row: number): void {
    const random = lcgRandom(2 ** 32 * latticeHash(this.seed, column, row));
    const first = place * this.tufts;
    for (let tuft = first; tuft < first + this.tufts; tuft++) {
      const x = (column + random()) * PLOT;
      const z = (row + random()) * PLOT;
      this.plant(tuft, x, z, random(), random(), random());
    }
    this.hasChanged = true;
  }

  /** `chance`, `vigour` and `turn` are random numbers of 0 to 1. */
  private plant(tuft: number, x: number, z: number, chance: number, vigour: number, turn: number): void {
    const { half, halfZ, cell, segments, depthSegments, faces } = this.ground;
    const { places, paints, turns } = this.grown;
    places.setXYZW(tuft, x, 0, z, 0);
    if (Math.abs(x) >= half || Math.abs(z) >= halfZ) return;
    const face = gridFace(segments, depthSegments, (x + half) / cell, (z + halfZ) / cell);
    const kind = faces.kinds[face]!;
    if ((kind & KIND_MASK) === ROAD_KIND || (kind & BARE_FLAG) !== 0) return;
    const { colours, normals } = faces;
    const red = colours[face * 3]!;
    const green = colours[face * 3 + 1]!;
    const blue = colours[face * 3 + 2]!;
    const patch = groundNoise(this.seed, x / 11, z / 11);
    const lushness = smoothRamp(((2 * green - red - blue) / green - 0.1) / 0.22);
    if (chance > 0.07 * smoothRamp(3 * patch - 1.2) + 0.95 * lushness * smoothRamp(0.25 + patch * 2)) return;
    const height = this.ground.terrainHeight(x, z);
    if (height < SHORE || normals[face * 3 + 1]! < STEEPEST || this.covered(x, z)) return;
    places.setXYZW(tuft, x, height - 0.03, z, (0.36 + 0.62 * patch) * (0.65 + 0.7 * vigour) * (0.7 + 0.3 * lushness));
    const shade = 0.86 + 0.28 * turn;
    const flower = patch > 0.5 && vigour < FLOWERS * lushness ? (turn > 0.5 ? 1 : 0.4) : 0;
    const { r, g, b } = paintAsLand(
      colour.setRGB(Math.min(1, red * shade), Math.min(1, green * shade), Math.min(1, blue * shade)),
    );
    paints.setXYZW(tuft, r, g, b, flower);
    const angle = 2 * Math.PI * turn;
    turns.setXYZW(tuft, normals[face * 3]!, normals[face * 3 + 2]!, Math.cos(angle), Math.sin(angle));
  }

  private createMaterial(): MeshLambertMaterial {
    const material = new MeshLambertMaterial({ side: DoubleSide });
    return editShaders(material, `meadow-${this.space.key}`, {
      uniforms: () => ({ meadowEye: this.eye, tankFrame: { value: this.tankFrame }, meadowTime: this.time }),
      vertex: [
        { after: '#include <common>', put: this.space.glsl + MEADOW_PARS },
        { replace: '#include <beginnormal_vertex>', put: MEADOW_NORMAL },
        { replace: '#include <begin_vertex>', put: MEADOW_VERTEX },
      ],
      fragment: [
        { after: '#include <common>', put: MEADOW_FRAGMENT_PARS },
        { replace: '#include <color_fragment>', put: MEADOW_PAINT },
        { after: '#include <normal_fragment_begin>', put: MEADOW_LIGHT },
      ],
    });
  }
}

/** Blades that lean outwards from one foot; 1 high, and as wide as high. */
function tuftForm(): InstancedBufferGeometry {
  const blades = 6;
  const points: number[] = [];
  for (let blade = 0; blade < blades; blade++) {
    const angle = (blade * 2 * Math.PI) / blades + 0.5 * Math.sin(blade * 5);
    const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
    const foot = 0.16;
    const tip = 0.3 + 0.22 * (blade % 2);
    const tall = 1 - 0.28 * (blade % 3) * 0.5;
    points.push(sin * foot - cos * 0.085, 0, cos * foot + sin * 0.085);
    points.push(sin * foot + cos * 0.085, 0, cos * foot - sin * 0.085);
    points.push(sin * (foot + tip), tall, cos * (foot + tip));
  }
  const geometry = new InstancedBufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  // Without normals the library would light every blade by its own face.
  geometry.setAttribute('normal', new BufferAttribute(new Float32Array(points.length), 3));
  return geometry;
}
