import type { BufferGeometry, Material } from 'three';
import type { PointXZ, Quadruple, Triple } from '../../math/vectors';
import type { CapturedDetail } from '../../models/details/detail-boxes';
import type { Puddle, Reservation, WorldRoad, WorldSite } from './flat-terrain';
import type {
  CapturedPose,
  CapturedShape,
  PlainData,
  PlainRecord,
  SourceRecipe,
  StructureBlueprint,
} from './structure-blueprint';
import type { RailPoint } from './structure-context';
import type { TankSpot } from './tank-start';

/** Which map it was, and how far its making had come. */
export interface SourceInfo {
  readonly world: string;
  readonly seed: number;
  /** m */
  readonly width: number;
  readonly depth: number;
  readonly cell: number;
  readonly segments: number;
  readonly depthSegments: number;
  readonly state: PlainRecord;
}

export interface CapturedGround {
  readonly face: number;
  /** The number itself where it has no name. */
  readonly kind: string | number;
  /** Bare, whatever its kind. */
  readonly disturbed: boolean;
  readonly grip: number;
  readonly drag: number;
}

/**
 * The ground of the flat map as it was captured. Beyond its edge the edge goes on. Copies are the caller's own; the
 * originals can't be reached.
 */
export interface SnapshotTerrain {
  readonly segments: number;
  readonly depthSegments: number;
  /** m */
  readonly cell: number;
  readonly width: number;
  readonly depth: number;
  readonly pointCount: number;
  readonly faceCount: number;
  readonly minHeight: number;
  readonly maxHeight: number;
  readonly hash: string;
  readonly baselineHash: string;
  readonly colorHash: string;
  readonly groundHash: string;
  sampleHeight(x: number, z: number): number;
  /** Without any crater. */
  sampleBaseline(x: number, z: number): number;
  normalAt(x: number, z: number): Triple;
  sampleColor(x: number, z: number): Triple;
  sampleGround(x: number, z: number): CapturedGround;
  copyHeights(): Float32Array;
  copyBaseline(): Float32Array;
  /** Three channels for each face. */
  copyFaceColors(): Float32Array;
  copyGroundKinds(): Uint8Array;
  /** Grip and drag of each face. */
  copyGroundProperties(): Float32Array;
}

/** World coordinates. */
export interface CapturedBounds {
  readonly min: Readonly<Triple>;
  readonly max: Readonly<Triple>;
}

export interface CapturedMaterial {
  readonly ref: string;
  readonly type: string;
  readonly color: Readonly<Triple> | null;
  readonly opacity: number;
  readonly transparent: boolean;
  readonly side: number;
  readonly vertexColors: boolean;
}

/** A list where one mesh is drawn with several materials. */
export type CapturedMaterials = CapturedMaterial | readonly CapturedMaterial[];

/** A body by the physics library's own codes for its type and its sleep. */
export interface CapturedBody {
  readonly position: Readonly<Triple>;
  readonly quaternion: Readonly<Quadruple>;
  readonly mass: number;
  readonly type: number;
  readonly velocity: Readonly<Triple>;
  readonly angularVelocity: Readonly<Triple>;
  readonly sleepState: number;
  readonly blastTransmission: number | null;
  readonly crushMass: number | null;
  readonly linearDamping: number;
  readonly angularDamping: number;
  readonly shapes: readonly CapturedShape[];
}

/** One drawn mesh; its place is relative to the root of what it belongs to. */
export interface CapturedRender extends CapturedPose {
  readonly name: string;
  readonly geometryRef: string;
  readonly material: CapturedMaterials;
  readonly castShadow: boolean;
  readonly receiveShadow: boolean;
  readonly userData: PlainRecord;
  readonly details: readonly CapturedDetail[];
  /** Instanced meshes only: how many are drawn, and sixteen numbers for each. */
  readonly count?: number;
  readonly instances?: readonly number[];
}

/** One node of a vehicle's model; where its user data names another node, it says `{ nodeId }`. */
export interface GraphNode extends CapturedPose {
  readonly id: string;
  readonly parent: string | null;
  readonly name: string;
  readonly type: string;
  readonly userData: PlainRecord;
  readonly details: readonly CapturedDetail[];
  readonly geometryRef?: string;
  readonly material?: CapturedMaterials;
  readonly castShadow?: boolean;
  readonly receiveShadow?: boolean;
  readonly count?: number;
  readonly instances?: readonly number[];
  readonly instanceColors?: readonly number[] | null;
}

export interface CapturedFittings {
  /** Node id. */
  readonly mesh: string;
  readonly world: boolean;
  readonly compact: boolean;
  readonly records: readonly {
    readonly owner: string;
    readonly slots: readonly {
      readonly index: number;
      readonly matrix: readonly number[];
      readonly entry: CapturedDetail;
    }[];
  }[];
}

export interface ModelGraph {
  readonly roots: { readonly g: string; readonly detailRoot: string };
  readonly nodes: readonly GraphNode[];
  readonly parts: readonly string[];
  readonly wheels: readonly string[];
  readonly fittings: CapturedFittings | null;
}

export interface CapturedModel {
  readonly parts: readonly (CapturedPose & Pick<CapturedRender, 'geometryRef' | 'material' | 'userData' | 'details'>)[];
  /** For each wheel its place among the parts, −1 when it is none of them. */
  readonly wheelPartIndices: readonly number[];
  readonly type: string;
  readonly spec: PlainRecord;
  readonly graph: ModelGraph;
}

/** An entity that is no structure: a tree, a stone, a vehicle, a car of the train. */
export interface CapturedActor {
  readonly schema: 1;
  readonly sourceId: string;
  readonly kind: string;
  /** Of the class. */
  readonly constructor: string;
  readonly sourcePose: CapturedPose | null;
  readonly properties: PlainRecord;
  readonly bounds: CapturedBounds | null;
  readonly body: CapturedBody | null;
  readonly render: readonly CapturedRender[];
  readonly model: CapturedModel | null;
  readonly recipe: SourceRecipe | null;
}

export type CapturedStructure = StructureBlueprint & {
  readonly bounds: CapturedBounds | null;
  readonly sourceState: PlainRecord;
  readonly body: CapturedBody;
};

/** One call of a builder, and the entities that came of it by their place in its result. */
export interface FactoryGroup {
  readonly groupId: string;
  readonly factory: string;
  readonly args: PlainData;
  readonly roles: Readonly<Record<string, string>>;
}

export interface CapturedDecor {
  readonly sourceId: string;
  /** "builder" for a fence; "footing" and "apron" for stone that never breaks; "rail" for the track, which is laid anew. */
  readonly kind: string;
  readonly sourcePose: CapturedPose;
  readonly render: readonly CapturedRender[];
  /** Place, size, yaw and colour of each box. */
  readonly boxes: readonly (readonly number[])[] | null;
  /** Places in `boxes` of the footings and aprons that collide. */
  readonly solidBoxes: readonly number[];
}

export interface CapturedBoundary {
  readonly half: number;
  readonly halfZ: number;
  readonly records: PlainData;
  readonly panels: readonly {
    readonly sourcePose: Omit<CapturedPose, 'scale'>;
    readonly body: CapturedBody;
  }[];
  readonly wire: {
    readonly geometryRef: string;
    readonly material: CapturedMaterials;
    readonly sourcePose: CapturedPose;
  } | null;
  /** Flat planes keep small animals in; a spherical world needs another way. */
  readonly pointPlanesRequireCurvedAdapter: true;
}

export interface SnapshotCatalogue {
  readonly geometries: number;
  readonly materials: number;
  readonly ownership: 'borrowed-canonical-read-only';
}

export interface SnapshotSummary {
  readonly version: 1;
  readonly source: SourceInfo;
  readonly terrain: Pick<SnapshotTerrain, 'pointCount' | 'faceCount' | 'hash' | 'baselineHash' | 'colorHash'>;
  readonly spawn: CapturedSpawn;
  readonly actors: number;
  readonly structures: number;
  readonly hydratedParts: number;
  readonly nativeFactories: readonly {
    readonly sourceId: string;
    readonly kind: string;
    readonly recipe: SourceRecipe | null;
    readonly reasons: readonly string[];
  }[];
  readonly sourceCounts: Readonly<Record<string, number>>;
  readonly roads: number;
  readonly railPoints: number;
  readonly sites: number;
  readonly decor: number;
  readonly catalog: SnapshotCatalogue;
}

export interface CapturedSpawn extends Readonly<TankSpot> {
  readonly position: Readonly<Triple>;
  /** The start that the map was populated round. */
  readonly originalTankSpawn: Readonly<Triple>;
}

/**
 * The whole wide map as plain data, from which a globe is made. Only `geometry` and `material` lend out objects of the
 * flat map itself: they are to be drawn with, and never changed.
 */
export interface OriginalWorldSnapshot {
  readonly version: 1;
  readonly source: SourceInfo;
  readonly terrain: SnapshotTerrain;
  readonly spawn: CapturedSpawn;
  readonly reservations: readonly Readonly<Reservation>[];
  readonly roads: readonly Readonly<WorldRoad>[];
  readonly rail: { readonly length: number; readonly closed: boolean; readonly points: readonly RailPoint[] } | null;
  readonly railProfile: readonly number[] | null;
  readonly puddles: readonly Readonly<Puddle>[];
  readonly sites: readonly Readonly<WorldSite>[];
  readonly frontierSites: readonly Readonly<WorldSite>[];
  readonly villages: readonly Readonly<PointXZ>[];
  readonly tsarMountain: PlainRecord | null;
  readonly guards: readonly {
    readonly id: string;
    readonly site: Readonly<Pick<WorldSite, 'x' | 'y' | 'z'> & Partial<WorldSite>>;
  }[];
  readonly groups: PlainRecord;
  readonly factories: readonly FactoryGroup[];
  readonly structures: readonly CapturedStructure[];
  readonly actors: readonly CapturedActor[];
  readonly decor: readonly CapturedDecor[];
  readonly boundary: CapturedBoundary | null;
  readonly sourceCounts: Readonly<Record<string, number>>;
  geometry(ref: string): BufferGeometry;
  copyGeometry(ref: string): BufferGeometry;
  material(ref: string): Material;
  catalog(): SnapshotCatalogue;
  summary(): SnapshotSummary;
}
