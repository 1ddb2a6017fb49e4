import { Body } from 'cannon-es';
import type { BodyMarks } from '../../contracts/body-marks';
import type { ShapePack } from '../collision/shape-pack';

/**
 * Every body of the game is made of this. It has room for all marks from the start, always in the same order: if they
 * came one by one, each kind of body would look different to the compiler, and every glance at a mass would cost a
 * search and a number on the heap.
 */
export class MarkedBody extends Body {
  gameEntity: BodyMarks['gameEntity'] = undefined;
  modelOrigin: BodyMarks['modelOrigin'] = undefined;
  blastTransmission: BodyMarks['blastTransmission'] = undefined;
  rollingResistance: BodyMarks['rollingResistance'] = undefined;
  regionRadius: BodyMarks['regionRadius'] = undefined;
  cameraObstacle: BodyMarks['cameraObstacle'] = undefined;
  isDebris: BodyMarks['isDebris'] = undefined;
  isPointActor: BodyMarks['isPointActor'] = undefined;
  debrisRole: BodyMarks['debrisRole'] = undefined;
  crushMass: BodyMarks['crushMass'] = undefined;
  impactMass: BodyMarks['impactMass'] = undefined;
  impactScale: BodyMarks['impactScale'] = undefined;
  caveSurface: BodyMarks['caveSurface'] = undefined;
  chainRoot: BodyMarks['chainRoot'] = undefined;
  chainDepth: BodyMarks['chainDepth'] = undefined;
  chainSource: BodyMarks['chainSource'] = undefined;
  name: BodyMarks['name'] = undefined;
  cellPlayerVehicle: BodyMarks['cellPlayerVehicle'] = undefined;
  cellTerrainPatchId: BodyMarks['cellTerrainPatchId'] = undefined;
  cellTerrainPatch: BodyMarks['cellTerrainPatch'] = undefined;
  cellTerrainContactOnly: BodyMarks['cellTerrainContactOnly'] = undefined;
  cellTerrainSolePoints: BodyMarks['cellTerrainSolePoints'] = undefined;
  cellTerrainSupportClouds: BodyMarks['cellTerrainSupportClouds'] = undefined;
  cellTerrainExtraPoints: BodyMarks['cellTerrainExtraPoints'] = undefined;
  sourceRubbleCorners: BodyMarks['sourceRubbleCorners'] = undefined;
  cellGroundOnlyDebris: BodyMarks['cellGroundOnlyDebris'] = undefined;
  cellNativeDebris: BodyMarks['cellNativeDebris'] = undefined;
  cellFallingCell: BodyMarks['cellFallingCell'] = undefined;
  cellTraffic: BodyMarks['cellTraffic'] = undefined;
  cellOrganelle: BodyMarks['cellOrganelle'] = undefined;
  cellRaycastUsesVisualMesh: BodyMarks['cellRaycastUsesVisualMesh'] = undefined;
  shapePack: ShapePack | undefined = undefined;

  constructor(options?: ConstructorParameters<typeof Body>[0]) {
    super(options);
    // cannon-es's own, made at the first subscription.
    (this as unknown as { _listeners?: object })._listeners = undefined;
  }
}
