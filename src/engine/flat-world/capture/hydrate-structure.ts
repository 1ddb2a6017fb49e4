/*
 * Builds live structures and nature props from captured blueprints. hydrateStructure and
 * hydrateNatureProp both run checkBlueprint before they construct anything, then restoreParts adds
 * the parts through addPart and puts the saved state on top, and batching comes last. Geometry is
 * borrowed from the caller by its reference, while materials are shared between all structures
 * through one map in this module.
 */
import { Sphere } from 'cannon-es';
import { type BufferGeometry, type MeshLambertMaterial, Quaternion } from 'three';
import { UP } from '../../../math/axes';
import { getOrMake } from '../../../math/maps';
import type { Quadruple } from '../../../math/vectors';
import { restoreDetails } from '../../../models/details/detail-boxes';
import type {
  BlueprintMaterial,
  BlueprintPart,
  CapturedShape,
  PartsBlueprint,
  SourceRecipe,
  StructureBlueprint,
} from '../../contracts/structure-blueprint';
import type { FlatPose, Pose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import { FinishedMaterial } from '../../structures/model/finished-material';
import type { StructurePart } from '../../structures/model/structure-part';
import { NatureProp } from '../scenery/nature-prop';
import type { NaturePropType } from '../scenery/nature-prop-types';
import { rebuildInsideRule, rebuildLoadRule } from './part-rules';

interface HydrationOptions {
  /** Lends the geometry that the capture keeps under a name. */
  geometry(ref: string): BufferGeometry | undefined;
  /** In the context's frame; without a turn the structure keeps the one that it had. */
  placement?: Partial<FlatPose> & { quaternion?: Readonly<Quadruple> };
}

/** A structure that was captured elsewhere and remembers from where. */
type HydratedStructure = DestructibleStructure & { sourceId: string; sourceRecipe: SourceRecipe | null };

type FactoryBlueprint = Extract<StructureBlueprint, { hydration: 'native-factory' }>;

/** Drawn over by the material of the blueprint. */
const ANY_COLOUR = 0xffffff;

/** By their whole record and their finish, so that parts which look alike are drawn together. */
const materials = new Map<string, MeshLambertMaterial>();

/** Stands up a captured structure again, part for part. */
export function hydrateStructure(
  ctx: StructureContext,
  blueprint: StructureBlueprint,
  { geometry, placement = {} }: HydrationOptions,
): HydratedStructure {
  // Checked before the constructor gets the context, so a bad blueprint leaves no half-built
  // structure behind.
  checkBlueprint(blueprint, geometry);
  const { x = 0, y = 0, z = 0 } = placement;
  const { kind, name, reward, sourceId, recipe } = blueprint;
  const structure = new DestructibleStructure(ctx, { x, y, z, kind, name, reward });
  const orientation = orientationOf(placement, blueprint);
  // The placement is given in the context's frame, so the turn of the context is applied after the
  // structure's own.
  if (ctx.pose) orientation.premultiply(ctx.pose.quaternion);
  // The constructor has already dealt with the position; this call hands the same one back and
  // changes only the turn.
  structure.moveTo(structure.g.position, orientation);
  restoreParts(structure, blueprint, geometry);
  return Object.assign(structure.batch(), { sourceId, sourceRecipe: recipe });
}

/** Stands up a captured nature prop again. The pose carries the turn and the lean that it had. */
export function hydrateNatureProp(
  ctx: StructureContext,
  { nativeActor, partBlueprint }: StructureBlueprint & Partial<Pick<FactoryBlueprint, 'nativeActor' | 'partBlueprint'>>,
  { geometry, pose }: Pick<HydrationOptions, 'geometry'> & { pose: Pose },
): NatureProp {
  // A nature prop is rebuilt by its own class, so its parts are taken from the nested
  // `partBlueprint`, not from the blueprint itself.
  if (nativeActor?.kind !== 'NatureProp' || !partBlueprint)
    throw new Error('NatureProp requires captured actual parts');
  checkBlueprint(partBlueprint, geometry);
  const spot = { x: 0, y: 0, z: 0, yaw: 0, seed: 0, type: nativeActor.propType as NaturePropType };
  // The captured parts are put in by this callback, which also batches them once all are there.
  return new NatureProp({ ...ctx, pose, poseForStructure: undefined }, spot, (prop) => {
    restoreParts(prop, partBlueprint, geometry);
    prop.batch();
  });
}

function restoreParts(
  structure: DestructibleStructure,
  blueprint: PartsBlueprint,
  geometry: HydrationOptions['geometry'],
): void {
  const { parts, house, properties, sequence, alive } = blueprint;
  for (const captured of parts) addPart(structure, captured, geometry(captured.geometryRef) as BufferGeometry);
  // Has to follow the parts: addPart sets `sequence` to the id of each part, and here it gets its
  // captured value back. Where `house` and `properties` share a name, `properties` wins.
  Object.assign(structure, { ...house, ...properties, sequence, alive });
  // Colliders were moved and perhaps replaced behind the back of cannon-es, so its cached radius
  // and box no longer hold.
  structure.body.updateBoundingRadius();
  structure.body.aabbNeedsUpdate = true;
}

function checkBlueprint(
  blueprint: StructureBlueprint,
  geometry: HydrationOptions['geometry'] | undefined,
): asserts blueprint is PartsBlueprint {
  // Only schema 1 with its parts written out can be rebuilt here. Other blueprints throw with the
  // reasons that they carry, if any.
  if (blueprint.schema !== 1 || blueprint.hydration !== 'parts') {
    const reasons = (blueprint as Partial<FactoryBlueprint>).nativeFactory?.reasons;
    throw new Error(`Native factory required: ${reasons?.join(',') ?? 'invalid blueprint'}`);
  }
  const { parts, sequence } = blueprint;
  if (!geometry || !(parts?.length > 0)) {
    throw new Error('Borrowed geometry catalog and captured parts are required');
  }
  const ids = new Set(parts.map(({ id }) => id));
  // Ids have to be whole numbers below `sequence`, so that the restored counter lies beyond every
  // part. Ids 0, 2, 2 with a sequence of 3 pass this test but fail the next, as the set holds only
  // two of the three.
  const areValid = [...ids].every((id) => Number.isInteger(id) && id >= 0 && id < sequence);
  if (!areValid || ids.size < parts.length) throw new Error('Invalid captured part IDs');
  for (const { geometryRef, insideRule, loadRule } of parts) {
    if (!geometry(geometryRef)) throw new Error(`Missing actual source geometry: ${geometryRef}`);
    // The rebuilt rules are dropped here. If one cannot be rebuilt and throws, it does so before
    // any part exists; addPart builds those that are kept.
    rebuildInsideRule(insideRule);
    rebuildLoadRule(loadRule);
  }
}

function orientationOf(
  { quaternion, yaw }: NonNullable<HydrationOptions['placement']>,
  { sourcePose }: PartsBlueprint,
): Quaternion {
  // An explicit quaternion wins over a yaw, and a yaw over the captured turn. A yaw of 0 counts as
  // given and does not fall back to the capture.
  if (!quaternion && yaw !== undefined) return new Quaternion().setFromAxisAngle(UP, yaw);
  return new Quaternion(...(quaternion ?? sourcePose.quaternion));
}

function addPart(structure: DestructibleStructure, captured: BlueprintPart, geometry: BufferGeometry): void {
  const { id, material, size, position, quaternion, hp, tag, collide, shape, hitPlanes } = captured;
  // `part` files the new part under the current sequence number, which is how the lookup below
  // finds it by its captured id.
  structure.sequence = id;
  structure.part(ANY_COLOUR, size, position, {
    geometry,
    hp,
    tag,
    collide,
    supports: captured.supports ?? undefined,
    convex: captured.convex ?? undefined,
  });
  const part = structure.parts.get(id) as StructurePart;
  const { m } = part;
  // The capture describes the borrowed geometry, so a part that was given another one must not go
  // on.
  if (m.geometry !== geometry) throw new Error(`Source geometry was substituted: ${id}`);
  m.quaternion.fromArray(quaternion);
  m.updateMatrix();
  // The fresh material is passed along because its finish is not in the record and has to be read
  // before it is replaced.
  m.material = sharedMaterial(material, m.material as MeshLambertMaterial);
  m.userData = { ...captured.userData };
  restoreDetails(m, captured.details);
  if (shape) restoreCollider(structure, part, shape);
  // The two rules are written after the semantics, so the rebuilt functions win over anything
  // captured under the same names.
  Object.assign(part, captured.semantics, {
    load: rebuildLoadRule(captured.loadRule),
    inside: rebuildInsideRule(captured.insideRule),
  });
  if (hitPlanes) part.hitPlanes = hitPlanes;
}

/** The new part got a collider of the usual kind at the usual place; the captured one may have differed in both. */
function restoreCollider({ body }: DestructibleStructure, part: StructurePart, captured: CapturedShape): void {
  const index = part.shape ? body.shapes.indexOf(part.shape) : -1;
  // A collider of another type is swapped for a sphere in its own slot, so that the offsets and
  // orientations of the body still match by index. No other type can be converted, and the next
  // test throws for them.
  if (part.shape?.type !== captured.type && captured.type === Sphere.types.SPHERE && captured.radius) {
    part.shape = new Sphere(captured.radius);
    part.shape.body = body;
    body.shapes[index] = part.shape;
  }
  if (part.shape?.type !== captured.type) throw new Error(`Source collider type differs: ${part.id}`);
  const { position, quaternion, collisionResponse, collisionFilterGroup, collisionFilterMask } = captured;
  // Offsets and turns belong to the body, not to the shape, so they are written through the index.
  body.shapeOffsets[index]?.set(...position);
  body.shapeOrientations[index]?.set(...quaternion);
  Object.assign(part.shape, { collisionResponse, collisionFilterGroup, collisionFilterMask });
}

/** The new part's own material has the finish that goes with its kind and tag; the record tells the rest. */
function sharedMaterial(record: BlueprintMaterial, fresh: MeshLambertMaterial): MeshLambertMaterial {
  // The finish is part of the key: two parts with the same record but different finishes must not
  // share a material.
  const key = JSON.stringify([record, fresh instanceof FinishedMaterial && fresh.finish]);
  // The first part with a key makes the material and later ones get the same object, so a change
  // to it shows on all of them.
  return getOrMake(materials, key, () => {
    // The colours are taken out of the settings because Object.assign would replace the Color
    // objects with plain arrays; they are filled in place instead.
    const { type, color, emissive, ...settings } = record;
    const material = Object.assign(fresh.clone(), settings);
    material.color.fromArray(color);
    material.emissive.fromArray(emissive);
    return material;
  });
}
