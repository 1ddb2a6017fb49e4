import {
  BufferAttribute,
  BufferGeometry,
  DataTexture,
  DynamicDrawUsage,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
} from 'three';
import { clamp } from '../../../../math/scalars';
import type { PointXZ } from '../../../../math/vectors';
import { smoothed } from '../../../../models/kit/smooth-texture';
import type { HeightAt } from '../../../contracts/ground-queries';

/** One point of a decal before it is laid: metres from its middle, and its share of the decal's opacity. */
export interface DecalPoint {
  readonly x: number;
  readonly z: number;
  readonly strength: number;
}

export interface DecalShape {
  readonly points: readonly DecalPoint[];
  /** Three points each, counter-clockwise from above. */
  readonly triangles: readonly number[];
  /** Its share of the opacity between the points; x and z run from −1 to 1 over the whole shape. */
  pattern(x: number, z: number): number;
}

interface DecalLook {
  readonly colour: number;
  /** How far above the ground it lies, m. */
  readonly lift: number;
  /** Pulls the decal towards the camera, so that the ground never flickers through. */
  readonly depthFactor: number;
  /** Half the land's sides, m: past its edge nothing is drawn. */
  readonly edge: PointXZ;
}

/** Opacity steps smaller than this can't be seen and aren't sent to the graphics card. */
const VISIBLE_STEP = 1 / 255;
const PATTERN_SIZE = 64;
const UNDER_BRIDGES = Number.NEGATIVE_INFINITY;

/** A fixed number of flat marks that follow the ground's folds; all of them are one draw. */
export class DrapedDecals {
  readonly mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  readonly opacity: Float32Array;
  private readonly drawnOpacity: Float32Array;
  private readonly positions: BufferAttribute;
  private readonly colours: BufferAttribute;
  /** x, z, yaw and scale of each decal. */
  private readonly poses: Float32Array;
  /** 1 for each point beside the bridge that its decal lies on: there it isn't drawn. */
  private readonly beside: Uint8Array;

  constructor(
    scene: Object3D,
    readonly capacity: number,
    private readonly shape: DecalShape,
    private readonly look: DecalLook,
    private readonly height: HeightAt,
  ) {
    const size = shape.points.length;
    const geometry = new BufferGeometry();
    this.positions = new BufferAttribute(new Float32Array(capacity * size * 3), 3).setUsage(DynamicDrawUsage);
    this.colours = new BufferAttribute(new Float32Array(capacity * size * 4).fill(1), 4).setUsage(DynamicDrawUsage);
    geometry.setAttribute('position', this.positions);
    geometry.setAttribute('color', this.colours);
    geometry.setAttribute('uv', patternPlaces(shape.points, capacity));
    geometry.setIndex(
      Array.from({ length: capacity }, (_, slot) => shape.triangles.map((point) => point + slot * size)).flat(),
    );
    this.mesh = new Mesh(
      geometry,
      new MeshBasicMaterial({
        color: look.colour,
        alphaMap: patternTexture(shape),
        vertexColors: true,
        transparent: true,
        depthWrite: false,
        polygonOffset: true,
        polygonOffsetFactor: look.depthFactor,
      }),
    );
    // The marks are strewn over the whole map.
    this.mesh.frustumCulled = false;
    this.mesh.visible = false;
    this.opacity = new Float32Array(capacity);
    this.drawnOpacity = new Float32Array(capacity);
    this.poses = new Float32Array(capacity * 4);
    this.beside = new Uint8Array(capacity * size);
    scene.add(this.mesh);
  }

  /** Lays a decal; whatever the slot showed before is gone. */
  lay(slot: number, x: number, z: number, yaw: number, scale: number, opacity: number): void {
    this.poses.set([x, z, yaw, scale], slot * 4);
    this.opacity[slot] = opacity;
    this.drape(slot);
    this.drawOpacity(slot);
  }

  fade(slot: number, opacity: number): void {
    this.opacity[slot] = opacity;
    const isVisibleStep = Math.abs(opacity - this.drawnOpacity[slot]!) >= VISIBLE_STEP;
    if (isVisibleStep || opacity === 0) this.drawOpacity(slot);
  }

  /** Lays the decals within the disc onto the ground as it is now. */
  changed(x: number, z: number, radius: number): void {
    for (let slot = 0; slot < this.capacity; slot++) {
      if (this.opacity[slot] === 0) continue;
      const reach = radius + this.poses[slot * 4 + 3]! * 2;
      if (Math.hypot(this.poses[slot * 4]! - x, this.poses[slot * 4 + 1]! - z) < reach) {
        this.drape(slot);
      }
    }
  }

  count(): number {
    let shown = 0;
    for (const opacity of this.opacity) if (opacity > 0) shown++;
    return shown;
  }

  private drape(slot: number): void {
    const { points } = this.shape;
    const x = this.poses[slot * 4]!;
    const z = this.poses[slot * 4 + 1]!;
    const yaw = this.poses[slot * 4 + 2]!;
    const scale = this.poses[slot * 4 + 3]!;
    const middle = this.height(x, z);
    const isOnBridge = middle > this.height(x, z, UNDER_BRIDGES);
    const [cos, sin] = [Math.cos(yaw) * scale, Math.sin(yaw) * scale];
    for (let index = 0; index < points.length; index++) {
      const point = points[index]!;
      const pointX = x + point.x * cos + point.z * sin;
      const pointZ = z - point.x * sin + point.z * cos;
      const corner = slot * points.length + index;
      const ground = this.height(pointX, pointZ, UNDER_BRIDGES);
      const laidOn = isOnBridge ? this.height(pointX, pointZ) : ground;
      const isBeside = isOnBridge && laidOn === ground;
      this.beside[corner] = Number(isBeside);
      // At the edge of a deck in the cave a mark must not hang down to the valley.
      const away = isBeside ? 0 : 0.2 + Math.hypot(point.x, point.z) * scale;
      const height = clamp(laidOn, middle - away, middle + away);
      this.positions.setXYZ(corner, pointX, height + this.look.lift, pointZ);
    }
    this.positions.needsUpdate = true;
  }

  private drawOpacity(slot: number): void {
    const { points } = this.shape;
    const { edge } = this.look;
    const opacity = this.opacity[slot]!;
    for (let index = 0; index < points.length; index++) {
      const corner = slot * points.length + index;
      const x = this.positions.getX(corner);
      const z = this.positions.getZ(corner);
      const isOnLand = Math.abs(x) <= edge.x && Math.abs(z) <= edge.z && !this.beside[corner];
      this.colours.setW(corner, isOnLand ? opacity * points[index]!.strength : 0);
    }
    this.drawnOpacity[slot] = opacity;
    this.colours.needsUpdate = true;
    this.mesh.visible = this.opacity.some((value) => value > 0);
  }
}

function patternPlaces(points: readonly DecalPoint[], capacity: number): BufferAttribute {
  const width = 2 * Math.max(...points.map(({ x }) => Math.abs(x)));
  const length = 2 * Math.max(...points.map(({ z }) => Math.abs(z)));
  const places = points.flatMap(({ x, z }) => [0.5 + x / width, 0.5 + z / length]);
  return new BufferAttribute(new Float32Array(Array(capacity).fill(places).flat()), 2);
}

function patternTexture(shape: DecalShape): DataTexture {
  const bytes = new Uint8Array(4 * PATTERN_SIZE ** 2);
  const place = (texel: number): number => (2 * texel + 1) / PATTERN_SIZE - 1;
  for (let texel = 0; texel < PATTERN_SIZE ** 2; texel++) {
    const share = shape.pattern(place(texel % PATTERN_SIZE), place(Math.floor(texel / PATTERN_SIZE)));
    bytes.fill(255 * clamp(share, 0, 1), 4 * texel, 4 * texel + 4);
  }
  return smoothed(new DataTexture(bytes, PATTERN_SIZE, PATTERN_SIZE));
}
