import type { BufferGeometry, Material, MeshLambertMaterial, Object3D } from 'three';
import { getOrMake } from '../../../math/maps';
import { type Triple, toQuadruple, toTriple } from '../../../math/vectors';
import { captureDetails } from '../../../models/details/detail-boxes';
import type {
  BlueprintMaterial,
  BlueprintPart,
  NativeBlueprint,
  PartsBlueprint,
  PlainRecord,
  SourceRecipe,
  StructureBlueprint,
} from '../../contracts/structure-blueprint';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import type { HouseShape } from '../../structures/model/house-shape';
import { isPlainDiffuse } from '../../structures/model/structure-geometry';
import type { StructurePart } from '../../structures/model/structure-part';
import { captureShape } from './captured-body';
import { capturePose } from './captured-render';
import { classNameOf } from './class-name';
import { captureInsideRule, captureLoadRule } from './part-rules';
import { freezeDeep, pickFields, strictPlainData } from './plain-data';

interface BlueprintOptions {
  sourceId: string;
  /** The name under which the capture keeps a geometry. */
  geometryRef(geometry: BufferGeometry): string;
  recipe?: SourceRecipe | null;
}

const HOUSE_SHAPE_KEYS: readonly (keyof HouseShape)[] = [
  'width',
  'depth',
  'wallHeight',
  'roofRise',
  'topY',
  'frame',
  'slopes',
  'halfGables',
];
const PART_SEMANTIC_KEYS = [
  'need',
  'roof',
  'halfGable',
  'rigidChildren',
  'supportHinge',
  'breakSegments',
  'crushable',
] as const satisfies readonly (keyof StructurePart)[];
const MATERIAL_SETTING_KEYS = [
  'opacity',
  'transparent',
  'side',
  'depthWrite',
  'depthTest',
  'visible',
  'vertexColors',
  'flatShading',
  'wireframe',
  'alphaTest',
  'blending',
  'emissiveIntensity',
] as const satisfies readonly (keyof BlueprintMaterial)[];
/** The functions of a part that a blueprint knows how to name. */
const NAMED_RULES: ReadonlySet<string> = new Set(['load', 'inside']);

const RESTING_PROP_REASON = 'special-constructor:NatureProp';
const UNSCALED = 1e-12;

/** What only a resting nature prop has on top of a structure. */
type RestingProp = DestructibleStructure & { propType: string; groundStart: number; rolling?: boolean };

/** Writes a structure down, so that another world can stand up the same one. */
export function captureStructureBlueprint(
  structure: DestructibleStructure,
  { sourceId, geometryRef, recipe = null }: BlueprintOptions,
): StructureBlueprint {
  if (!structure.g || !structure.parts || !structure.body || !geometryRef) {
    throw new Error('Actual Structure and a geometry catalog are required');
  }
  const { kind, name, reward, sequence, alive } = structure;
  const identity = {
    schema: 1,
    sourceId,
    kind,
    name,
    reward,
    sequence,
    alive,
    sourcePose: capturePose(structure.g),
    recipe: strictPlainData(recipe),
  } as const;
  const native = (reasons: readonly string[]): NativeBlueprint => ({
    ...identity,
    hydration: 'native-factory',
    nativeFactory: { constructor: classNameOf(structure), reasons, recipe: identity.recipe },
    partCount: structure.parts.size,
  });

  const reasons = specialReasons(structure);
  const prop = structure as RestingProp;
  const isRestingProp = reasons.length === 1 && reasons[0] === RESTING_PROP_REASON && !prop.rolling;
  if (reasons.length > 0 && !isRestingProp) return freezeDeep(native(reasons));

  let parts: BlueprintPart[];
  try {
    parts = captureParts(structure, geometryRef);
  } catch (error) {
    return freezeDeep(native([(error as Error).message]));
  }
  const { gentleCollapse = false, radius, hitR } = structure;
  const blueprint: PartsBlueprint = {
    ...identity,
    hydration: 'parts',
    parts,
    house: strictPlainData(pickFields(structure, HOUSE_SHAPE_KEYS)) as PlainRecord,
    properties: { gentleCollapse, radius, hitR },
  };
  if (!isRestingProp) return freezeDeep(blueprint);
  const { propType, groundStart } = prop;
  return freezeDeep({
    ...native(reasons),
    partBlueprint: blueprint,
    nativeActor: { kind: 'NatureProp', propType, groundStart },
  });
}

/** Everything about the structure as a whole that its parts don't tell. */
function specialReasons(structure: DestructibleStructure): string[] {
  const reasons: string[] = [];
  if (structure.constructor !== DestructibleStructure) reasons.push(`special-constructor:${classNameOf(structure)}`);
  if (structure.animation) reasons.push('source-animation');
  if (structure.body.mass !== 0) reasons.push('dynamic-source-body');
  if (isScaled(structure.g)) reasons.push('scaled-source-root');
  for (const [field, value] of Object.entries(structure)) {
    if (typeof value === 'function') reasons.push(`source-callback:${field}`);
  }
  return reasons;
}

export function isScaled({ scale }: Pick<Object3D, 'scale'>): boolean {
  return scale.toArray().some((component) => Math.abs(component - 1) > UNSCALED);
}

function captureParts(structure: DestructibleStructure, geometryRef: BlueprintOptions['geometryRef']): BlueprintPart[] {
  // Most parts share a handful of materials.
  const materials = new Map<Material, BlueprintMaterial>();
  const materialOf = (material: Material): BlueprintMaterial =>
    getOrMake(materials, material, () => captureMaterial(material));
  return [...structure.parts.values()].map((part) => capturePart(structure, part, geometryRef, materialOf));
}

function capturePart(
  { body }: DestructibleStructure,
  part: StructurePart,
  geometryRef: BlueprintOptions['geometryRef'],
  materialOf: (material: Material) => BlueprintMaterial,
): BlueprintPart {
  const { id, m, hp, tag, supports, shape, convex, hitPlanes } = part;
  const loadRule = captureLoadRule(part);
  for (const [field, value] of Object.entries(part)) {
    if (typeof value === 'function' && !NAMED_RULES.has(field)) throw new Error(`Unknown part callback: ${field}`);
  }
  const collider = shape ? captureShape(body, body.shapes.indexOf(shape)) : null;
  if (!m.scale.toArray().every((component) => component > 0)) throw new Error('Non-positive part scale');
  return {
    id,
    geometryRef: geometryRef(m.geometry),
    material: materialOf(m.material as Material),
    size: toTriple(m.scale),
    position: toTriple(m.position),
    quaternion: toQuadruple(m.quaternion),
    hp,
    tag,
    supports: strictPlainData(supports ?? null),
    collide: shape !== undefined,
    convex: strictPlainData(convex ?? null),
    shape: collider,
    loadRule,
    insideRule: captureInsideRule(part),
    semantics: strictPlainData(pickFields(part, PART_SEMANTIC_KEYS)) as unknown as PlainRecord,
    userData: strictPlainData(m.userData) as PlainRecord,
    details: captureDetails(m),
    ...(hitPlanes && { hitPlanes }),
  };
}

function captureMaterial(material: Material): BlueprintMaterial {
  if (!isPlainDiffuse(material)) throw new Error('Special material requires a native factory');
  const { type, color, emissive } = material as MeshLambertMaterial;
  return {
    type,
    color: color.toArray() as Triple,
    emissive: emissive.toArray() as Triple,
    ...(pickFields(material, MATERIAL_SETTING_KEYS) as Pick<BlueprintMaterial, (typeof MATERIAL_SETTING_KEYS)[number]>),
  };
}
