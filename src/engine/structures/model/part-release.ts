import { Group, Mesh, type Object3D, Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { DebrisItem } from '../../contracts/debris';
import type { FragmentMarks } from '../../contracts/fragment-marks';
import type { ChainInfo } from '../../contracts/game-entity';
import type { DestructibleStructure } from './destructible-structure';
import { leaveBatch } from './part-batches';
import { STRUCTURE_GEOMETRIES } from './structure-geometry';
import type { StructurePart } from './structure-part';

export type ReleaseCause = 'blast' | 'impact' | 'crush' | 'support-loss';

/** kg/m³ where a part names no other. */
const USUAL_DENSITY = 70;
/** Largest spin of a piece that is thrown, and of one that merely crumbles; rad/s. */
const THROWN_SPIN = 2.5;
const CRUMBLING_SPIN = 0.35;
/** Pieces of a broken wall part sideways at this speed times their place along it, −0.5 to 0.5; m/s. */
const SPREAD = 6;
/** Left out between two pieces, as a share of the part. */
const CRACK = 0.008;
/** A slab's shards along each side, and how fast they are thrown up, m/s. */
const SHARDS = { perSide: 4, lift: 5 };

type Axis = 'x' | 'y' | 'z';

const size = new Vector3();
const place = new Vector3();
const turn = new Quaternion();

export function densityOf(mesh: Object3D): number {
  return mesh.userData.debrisDensity ?? USUAL_DENSITY;
}

/** Turns a standing part into debris. Returns its fragment; a part that breaks into pieces has none of its own. */
export function releasePart(
  structure: DestructibleStructure,
  id: number,
  velocity: Point3,
  cause: ReleaseCause,
): DebrisItem | undefined {
  const part = structure.parts.get(id);
  if (!part) return undefined;
  structure.leaveSharedView();
  const pieces = part.rigidChildren ? 0 : pieceCount(structure, part, cause);
  takeOut(structure, part);
  structure.syncParts();
  structure.showParts();

  if (part.rigidChildren) return releaseRigidGroup(structure, part, part.rigidChildren, velocity);
  if (pieces > 0) {
    breakApart(structure, part, pieces, velocity, cause);
    return undefined;
  }
  const isGentle = cause === 'support-loss' && structure.gentleCollapse;
  const item = structure.ctx.detach(part.m, velocity, isGentle ? 0 : THROWN_SPIN, chainOf(structure));
  if (cause === 'support-loss') rollOff(item);
  item.releaseCause = cause;
  return item;
}

/** A slab that lies on the ground bursts into shards, which are only drawn: nothing is left to trip a tank. */
export function shatterSlab(structure: DestructibleStructure, part: StructurePart): void {
  const { m } = part;
  structure.leaveSharedView();
  takeOut(structure, part);
  const up = structure.worldUp();
  m.getWorldQuaternion(turn);
  for (let index = 0; index < SHARDS.perSide ** 2; index++) {
    const [column, row] = [index % SHARDS.perSide, Math.floor(index / SHARDS.perSide)];
    // Uneven, but without a draw from anybody's random stream.
    const luck = (index * Math.SQRT2) % 1;
    const shard = new Mesh(STRUCTURE_GEOMETRIES.box, m.material);
    shard.position.set((column + 0.5) / SHARDS.perSide - 0.5, 0, (row + 0.5) / SHARDS.perSide - 0.5);
    shard.scale.set((0.55 + 0.4 * luck) / SHARDS.perSide, 1, (0.9 - 0.4 * luck) / SHARDS.perSide);
    shard.userData.fragmentRole = 'cosmetic';
    m.add(shard);
    const push = shard.position.clone().multiplyScalar(SPREAD).applyQuaternion(turn);
    structure.ctx.detach(shard, push.addScaledVector(up, SHARDS.lift * (0.4 + luck)), THROWN_SPIN);
  }
  m.removeFromParent();
}

function rollOff({ m, body }: DebrisItem): void {
  const { rollOff } = m.userData as FragmentMarks;
  if (!rollOff || !body) return;
  const { velocity, spin } = rollOff;
  body.quaternion.vmult(body.velocity.set(...velocity), body.velocity);
  body.quaternion.vmult(body.angularVelocity.set(...spin), body.angularVelocity);
}

/** The part no longer stands: it is hit, drawn and held up by nobody. */
function takeOut(structure: DestructibleStructure, part: StructurePart): void {
  structure.parts.delete(part.id);
  if (part.shape) structure.ctx.physics.removeBlock(structure.body, part.shape);
  structure.details?.drop(part.m);
  leaveBatch(part);
  structure.ctx.partFalls?.(structure, part.m);
}

function chainOf({ impactRoot, name }: DestructibleStructure): ChainInfo | undefined {
  return impactRoot && { root: impactRoot.root, depth: impactRoot.depth + 1, source: name };
}

function releaseRigidGroup(
  structure: DestructibleStructure,
  part: StructurePart,
  children: readonly number[],
  velocity: Point3,
): DebrisItem {
  const { ctx, parts, g } = structure;
  const members = [part];
  for (const id of children) {
    const child = parts.get(id);
    if (!child) continue;
    takeOut(structure, child);
    members.push(child);
  }

  const group = new Group();
  part.m.getWorldQuaternion(group.quaternion);
  let weight = 0;
  for (const { m } of members) {
    m.getWorldScale(size);
    const share = size.x * size.y * size.z * densityOf(m);
    group.position.addScaledVector(m.getWorldPosition(place), share);
    weight += share;
  }
  group.position.divideScalar(weight);
  ctx.scene.add(group);
  group.updateWorldMatrix(true, false);
  for (const { m } of members) group.attach(m);

  const marks: FragmentMarks = {
    debrisMass: weight,
    compoundDebris: members.map(({ m, convex }) => ({
      size: m.scale.toArray(),
      position: m.position.toArray(),
      quaternion: m.quaternion.toArray(),
      convex,
    })),
  };
  Object.assign(group.userData, marks);
  const item = ctx.detach(group, velocity, 0, chainOf(structure));
  if (item.body && part.supportHinge) {
    g.updateWorldMatrix(true, false);
    const [a, b] = part.supportHinge.map((end) => new Vector3(...end).applyMatrix4(g.matrixWorld)) as [
      Vector3,
      Vector3,
    ];
    ctx.physics.temporaryHinge(item.body, [a, b]);
  }
  return item;
}

const longestAxis = ({ x, y, z }: Vector3): Axis => (y > Math.max(x, z) ? 'y' : x > z ? 'x' : 'z');

/** How many pieces a part breaks into; 0 when it leaves whole. */
function pieceCount({ kind }: DestructibleStructure, part: StructurePart, cause: ReleaseCause): number {
  if (part.m.geometry !== STRUCTURE_GEOMETRIES.box) return 0;
  if (part.breakSegments) return part.breakSegments;
  const { tag } = part;
  const crumbles =
    cause === 'crush' || (cause === 'support-loss' && tag === 'wall') || (cause === 'blast' && tag === 'column');
  if (kind !== 'house' || !crumbles) return 0;
  if (tag === 'column') return 3;
  return longestAxis(part.m.scale) === 'y' ? 2 : 3;
}

function breakApart(
  structure: DestructibleStructure,
  { m }: StructurePart,
  pieces: number,
  velocity: Point3,
  cause: ReleaseCause,
): void {
  const { ctx, kind } = structure;
  const axis = longestAxis(m.scale);
  const isThrown = cause === 'blast';
  const push = new Vector3();
  m.getWorldQuaternion(turn);
  for (let index = 0; index < pieces; index++) {
    const offset = (index + 0.5) / pieces - 0.5;
    const piece = new Mesh(STRUCTURE_GEOMETRIES.box, m.material);
    piece.position[axis] = offset;
    piece.scale[axis] = 1 / pieces - CRACK;
    piece.castShadow = true;
    piece.receiveShadow = true;
    piece.userData.exactBox = true;
    piece.userData.looseMasonry = kind === 'house';
    if (m.userData.debrisDensity) piece.userData.debrisDensity = m.userData.debrisDensity;
    m.add(piece);
    // Across the wall, so that the pieces don't lean on one another and stay up.
    push.set(0, 0, 0);
    push[m.scale.x < m.scale.z ? 'x' : 'z'] = SPREAD * offset;
    push.applyQuaternion(turn).add(velocity as Vector3);
    const item = ctx.detach(piece, push, isThrown ? THROWN_SPIN : CRUMBLING_SPIN, chainOf(structure));
    item.releaseCause = isThrown ? 'blast' : 'crush';
  }
  m.removeFromParent();
}
