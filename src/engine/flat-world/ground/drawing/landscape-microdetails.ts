/*
 * Scatters patches of small tetrahedra over the land once, at construction, and shows those near a
 * given position through a single instanced mesh. Each update refills the mesh from its first slot
 * with the pieces of undamaged patches in reach, up to the budget of the quality level. Torn-up
 * ground marks patches as damaged, and the last update is then repeated so that they vanish at
 * once. Nothing shows before the first update, as the mesh starts with a count of 0.
 */
import {
  Color,
  InstancedMesh,
  LinearSRGBColorSpace,
  Matrix4,
  MeshLambertMaterial,
  type Object3D,
  Quaternion,
  SRGBColorSpace,
  TetrahedronGeometry,
  Vector3,
} from 'three';
import type { QualityLevel } from '../../../../catalogues/ids';
import type { WorldProfile } from '../../../../catalogues/maps';
import { UP } from '../../../../math/axes';
import { lcgRandom, type RandomStream } from '../../../../math/random-streams';
import { clamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import { sendFirst } from '../../../../models/kit/send-first';
import type { HeightAt } from '../../../contracts/ground-queries';
import { type ClimateId, climateAt } from '../climates';
import { paintAsLand } from './land-paint';

interface MicrodetailsInput {
  profile: Readonly<WorldProfile>;
  seed: number;
  height: HeightAt;
  normal(x: number, z: number): Vector3;
  /** Whether a patch may stand there. */
  allowed(x: number, z: number): boolean;
}

/**
 * The matrix is fixed when the piece is scattered and does not follow later changes of the ground.
 * The colour is the stored one, before paintAsLand.
 */
interface Piece {
  matrix: Matrix4;
  color: Color;
}

/**
 * Reach and damage are measured from x and z alone; the pieces stand up to 0.75 m from there along
 * either axis.
 */
interface Patch {
  x: number;
  z: number;
  biome: ClimateId;
  pieces: Piece[];
  /** Torn up for good. */
  damaged: boolean;
}

const PALETTES: Readonly<Record<ClimateId, readonly [number, number, number]>> = {
  temperate: [0x677e49, 0x718a51, 0x9b986e],
  arctic: [0xccdddc, 0xa9bcc0, 0x9babb2],
  coast: [0x9aaf72, 0xb8aa7a, 0x7d8e68],
  desert: [0xb89562, 0xcdb887, 0xa98252],
};
/** How far pieces are shown (m) and how many, by quality level. */
const RADIUS = [95, 170, 250] as const;
/**
 * Counts pieces and not patches, so the last patch to fit may be shown in part.
 */
const BUDGET = [900, 2200, 4200] as const;
/** Higher up only stones lie, m. */
const TUFT_LINE = 45;
/**
 * Width of the bare border in which no grid place starts, m. The random shift is at most 6.4 m at
 * a spacing of 16, so patches still stay at least 8.6 m inside the map.
 */
const EDGE = 15;

/**
 * Scratch colour: paintAsLand changes what it is given, and without the copy a piece would be
 * tinted again with every update.
 */
const painted = new Color();

/** Small stones and tufts of grass all over the open ground; those near the camera are drawn, in one call. */
export class LandscapeMicrodetails {
  readonly height: HeightAt;
  readonly normal: MicrodetailsInput['normal'];
  readonly records: readonly Patch[];
  readonly capacity: number;
  readonly mesh: InstancedMesh;
  visible = 0;
  lastPosition?: Vector3;
  lastQuality?: QualityLevel;

  constructor(scene: Object3D, input: MicrodetailsInput) {
    this.height = input.height;
    this.normal = input.normal;
    this.records = scatterPatches(input);
    this.capacity = this.records.reduce((sum, patch) => sum + patch.pieces.length, 0);
    const material = new MeshLambertMaterial({ flatShading: true });
    // At least one slot, as colour 0 is set even on land without pieces. More than the largest
    // budget is never filled, whatever the number of pieces.
    this.mesh = new InstancedMesh(spike(), material, clamp(this.capacity, 1, Math.max(...BUDGET)));
    // The colours must be there when the scene is compiled.
    this.mesh.setColorAt(0, material.color);
    this.mesh.name = 'landscape-microdetails';
    this.mesh.count = 0;
    this.mesh.receiveShadow = true;
    // The instances change with every update, so bounds worked out for an earlier set could hide
    // the mesh while its pieces are in view.
    this.mesh.frustumCulled = false;
    this.mesh.userData.visualOnly = true;
    scene.add(this.mesh);
  }

  update(position: Point3, quality: QualityLevel): void {
    // A copy, because the caller may go on changing its own vector, and changed() needs the place
    // of the last update.
    this.lastPosition = (this.lastPosition ?? new Vector3()).copy(position);
    this.lastQuality = quality;
    const reach = RADIUS[quality] ** 2;
    let count = 0;
    for (const patch of this.records) {
      if (patch.damaged || (patch.x - position.x) ** 2 + (patch.z - position.z) ** 2 > reach) continue;
      for (const { matrix, color } of patch.pieces) {
        if (count === BUDGET[quality]) break;
        this.mesh.setMatrixAt(count, matrix);
        // In the colour that it has, a stone would shine like paper.
        this.mesh.setColorAt(count, paintAsLand(painted.copy(color)));
        count++;
      }
      // The break above leaves only the current patch; this one ends the walk over the rest.
      if (count === BUDGET[quality]) break;
    }
    // Slots from here on may still hold pieces of an earlier, fuller update; the count keeps them
    // from being drawn.
    this.visible = this.mesh.count = count;
    sendFirst(this.mesh.instanceMatrix, count);
    if (this.mesh.instanceColor) sendFirst(this.mesh.instanceColor, count);
  }

  /** The ground within the disc was torn up: what grew and lay there is gone. */
  changed(x: number, z: number, radius: number): void {
    let isNew = false;
    for (const patch of this.records) {
      if (patch.damaged || (patch.x - x) ** 2 + (patch.z - z) ** 2 >= radius * radius) continue;
      patch.damaged = true;
      isNew = true;
    }
    // Quality is compared with undefined because level 0 is a valid one. Before the first update
    // the patches are only marked, and that update then leaves them out.
    if (isNew && this.lastPosition && this.lastQuality !== undefined) this.update(this.lastPosition, this.lastQuality);
  }

  /**
   * Patches include the damaged ones, while visible and capacity count pieces.
   */
  state(): {
    patches: number;
    visible: number;
    capacity: number;
    draws: number;
    damaged: number;
    climates: ClimateId[];
  } {
    return {
      patches: this.records.length,
      visible: this.visible,
      capacity: this.capacity,
      draws: this.visible > 0 ? 1 : 0,
      damaged: this.records.filter((patch) => patch.damaged).length,
      climates: [...new Set(this.records.map((patch) => patch.biome))],
    };
  }
}

/** A tetrahedron that stands on one face, sunk a little into the ground. */
function spike(): TetrahedronGeometry {
  const geometry = new TetrahedronGeometry(0.5, 0);
  // The corner has to be of unit length for the turn. Once it points up, the face opposite lies
  // level, a third of the radius below the centre.
  const corner = new Vector3().fromBufferAttribute(geometry.getAttribute('position'), 0).normalize();
  geometry.applyQuaternion(new Quaternion().setFromUnitVectors(corner, UP));
  return geometry.translate(0, -0.12, 0);
}

function scatterPatches({ profile, seed, height, normal, allowed }: MicrodetailsInput): Patch[] {
  // Refused places draw no numbers for pieces, so a different verdict on one place shifts all
  // patches after it. The same seed gives the same patches only on the same land.
  const random = lcgRandom(seed ^ 1294059371);
  const spacing = profile.id === 'classic' ? 11 : 16;
  // As the ground itself: deep colours on the classic map, pale ones on the wide map.
  const colourSpace = profile.id === 'classic' ? SRGBColorSpace : LinearSRGBColorSpace;
  const patches: Patch[] = [];
  for (let rowZ = EDGE - profile.depth / 2; rowZ < profile.depth / 2 - EDGE; rowZ += spacing) {
    for (let columnX = EDGE - profile.width / 2; columnX < profile.width / 2 - EDGE; columnX += spacing) {
      // Up to 0.4 of the spacing either way, which breaks up the grid but keeps neighbours at
      // least 0.2 of it apart: 3.2 m at 16.
      const x = columnX + (random() - 0.5) * 0.8 * spacing;
      const z = rowZ + (random() - 0.5) * 0.8 * spacing;
      if (random() > 0.76) continue;
      const ground = height(x, z);
      // Leaves out low ground and, for a unit normal, slopes steeper than about 47 degrees, since
      // the cosine of 47 degrees is about 0.68.
      if (ground < 0.65 || normal(x, z).y < 0.68 || !allowed(x, z)) continue;
      const biome = climateAt(profile, x, z).id;
      const isSparse = biome === 'arctic' || biome === 'desert' || ground > TUFT_LINE;
      // Four pieces take the colours 0, 1, 2 and 0 again; two take only the first two.
      const pieces = Array.from({ length: isSparse ? 2 : 4 }, (_, index) => ({
        matrix: placePiece(random, isSparse, x, z, height, normal),
        color: new Color().setHex(PALETTES[biome][index % 3]!, colourSpace),
      }));
      patches.push({ x, z, biome, pieces, damaged: false });
    }
  }
  return patches;
}

function placePiece(
  random: RandomStream,
  isStone: boolean,
  x: number,
  z: number,
  height: HeightAt,
  normal: MicrodetailsInput['normal'],
): Matrix4 {
  const pieceX = x + (random() - 0.5) * 1.5;
  const pieceZ = z + (random() - 0.5) * 1.5;
  const tall = isStone ? 0.16 + 0.23 * random() : 0.35 + 0.57 * random();
  const wide = isStone ? 0.45 + 0.7 * random() : 0.22 + 0.19 * random();
  const deep = isStone ? 0.35 + 0.6 * random() : 0.23;
  const spin = new Quaternion().setFromAxisAngle(UP, 2 * Math.PI * random());
  const tilt = new Quaternion().setFromUnitVectors(UP, normal(pieceX, pieceZ));
  // The spin acts first, about the piece's own axis, and the tilt then lays that axis along the
  // ground's normal. On level ground a piece with tall 0.5 is raised by 0.12 m, so its base lies
  // about 0.02 m deep and its tip 0.31 m high.
  return new Matrix4().compose(
    new Vector3(pieceX, height(pieceX, pieceZ) + 0.24 * tall, pieceZ),
    tilt.multiply(spin),
    new Vector3(wide, tall, deep),
  );
}
