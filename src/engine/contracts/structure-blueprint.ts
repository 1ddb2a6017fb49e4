import type { Quadruple, Triple } from '../../math/vectors';
import type { CapturedDetail } from '../../models/details/detail-boxes';
import type { FacePlane } from '../../models/kit/convex-planes';
import type { EntityKind } from './entity-kinds';
import type { ConvexData } from './physics-host';

/** What can be kept, compared and sent: nothing in it leads back into the running game. */
export type PlainData = null | string | boolean | number | readonly PlainData[] | PlainRecord;

export interface PlainRecord {
  readonly [name: string]: PlainData;
}

/** Where a scene object stood. */
export interface CapturedPose {
  readonly position: Readonly<Triple>;
  readonly quaternion: Readonly<Quadruple>;
  readonly scale: Readonly<Triple>;
}

/** The call that built an entity, and the entity's place in what the call returned: "self", "self.rocks.2". */
export interface SourceRecipe {
  readonly groupId: string;
  readonly factory: string;
  readonly args: PlainData;
  readonly role: string;
}

/** One shape of a body, by the physics library's own type codes. */
export interface CapturedShape {
  readonly type: number;
  readonly collisionResponse: boolean;
  readonly collisionFilterGroup: number;
  readonly collisionFilterMask: number;
  /** On the body. */
  readonly position: Readonly<Triple>;
  readonly quaternion: Readonly<Quadruple>;
  /** Boxes only. */
  readonly halfExtents?: Readonly<Triple>;
  /** Spheres only. */
  readonly radius?: number;
  /** Convex solids only. */
  readonly vertices?: readonly Readonly<Triple>[];
  readonly faces?: readonly (readonly number[])[];
}

/** A plain diffuse material: colours as the renderer takes them, the rest in the drawing library's own codes. */
export interface BlueprintMaterial {
  readonly type: string;
  readonly color: Readonly<Triple>;
  readonly emissive: Readonly<Triple>;
  readonly opacity: number;
  readonly transparent: boolean;
  readonly side: number;
  readonly depthWrite: boolean;
  readonly depthTest: boolean;
  readonly visible: boolean;
  readonly vertexColors: boolean;
  readonly flatShading: boolean;
  readonly wireframe: boolean;
  readonly alphaTest: number;
  readonly blending: number;
  readonly emissiveIntensity: number;
}

/** Tells which points of the unit box a part fills. */
export type BlueprintInsideRule =
  | { readonly kind: 'half-gable' }
  | {
      readonly kind: 'roof-plate';
      readonly leftSlope: number;
      readonly leftOffset: number;
      readonly right: number;
      readonly margin: number;
    };

export interface BlueprintPart {
  readonly id: number;
  readonly geometryRef: string;
  readonly material: BlueprintMaterial;
  readonly size: Readonly<Triple>;
  readonly position: Readonly<Triple>;
  readonly quaternion: Readonly<Quadruple>;
  readonly hp: number;
  readonly tag: string;
  readonly supports: readonly number[] | null;
  readonly collide: boolean;
  readonly convex: ConvexData | null;
  readonly shape: CapturedShape | null;
  readonly loadRule: 'slope' | 'half-gable' | null;
  readonly insideRule: BlueprintInsideRule | null;
  /** The rule fields that the part has. */
  readonly semantics: PlainRecord;
  readonly userData: PlainRecord;
  readonly details: readonly CapturedDetail[];
  readonly hitPlanes?: readonly FacePlane[];
}

interface BlueprintIdentity {
  readonly schema: 1;
  readonly sourceId: string;
  readonly kind: EntityKind;
  readonly name: string;
  readonly reward: number;
  /** Id of the next part. */
  readonly sequence: number;
  readonly alive: boolean;
  readonly sourcePose: CapturedPose;
  readonly recipe: SourceRecipe | null;
}

/** Enough to build the structure again part for part. */
export interface PartsBlueprint extends BlueprintIdentity {
  readonly hydration: 'parts';
  readonly parts: readonly BlueprintPart[];
  /** The measures and the frame of a house. */
  readonly house: PlainRecord;
  readonly properties: { readonly gentleCollapse: boolean; readonly radius: number; readonly hitR: number };
}

/** Only the structure's own builder can make it again. */
export interface NativeBlueprint extends BlueprintIdentity {
  readonly hydration: 'native-factory';
  readonly nativeFactory: {
    readonly constructor: string;
    /** Why parts are not enough. */
    readonly reasons: readonly string[];
    readonly recipe: SourceRecipe | null;
  };
  readonly partCount: number;
  /** Of a resting nature prop, whose class takes over a structure made of its parts. */
  readonly partBlueprint?: PartsBlueprint;
  readonly nativeActor?: { readonly kind: 'NatureProp'; readonly propType: string; readonly groundStart: number };
}

export type StructureBlueprint = PartsBlueprint | NativeBlueprint;
