import type { RaycastVehicle } from 'cannon-es';
import {
  DynamicDrawUsage,
  Group,
  InstancedMesh,
  Mesh,
  MeshLambertMaterial,
  type MeshStandardMaterial,
  type Object3D,
  Quaternion,
  Vector3,
} from 'three';
import { ROAD_VEHICLE_SPECS, type RoadVehicleSpec, type RoadVehicleType } from '../../../catalogues/road-vehicles';
import { fileUnder } from '../../../math/maps';
import { clamp } from '../../../math/scalars';
import { FittingsBatch } from '../../../models/details/fittings-batch';
import { decorateRoadVehicle } from '../../../models/details/vehicle-details';
import { mergePartGeometries } from '../../../models/kit/merged-parts';
import { placeInstance } from '../../../models/kit/place-instance';
import type { GroundFrame } from '../../contracts/ground-frame';
import { vehicleBodies } from './vehicle-bodies';
import { VehicleColours } from './vehicle-colours';
import { type VehicleKit, VehiclePieces } from './vehicle-pieces';
import { addClimateGear, addEnds, addRunningGear, WHEEL_OUTSIDE } from './vehicle-trim';

/** Shared by the bodies of all vehicles, which bring their colours along. */
export const vehicleMaterial = new MeshLambertMaterial({ vertexColors: true, flatShading: true });

interface VehicleAssembly {
  /** Holds all pieces. */
  g: Group;
  parts: Mesh[];
  details: Mesh[];
  wheels: Mesh[];
  spec: RoadVehicleSpec;
  type: RoadVehicleType;
}

/** What a piece remembers of where it is drawn. */
interface DetailPlace {
  mesh: InstancedMesh;
  index: number;
}

interface WheelMarks {
  hub: Mesh;
  /** −1 or 1. */
  side: number;
}

const SPRING_TRAVEL = 0.35; // m
const HUB_OUTSIDE = 0.04; // m from the middle of the wheel
const QUARTER_TURN = new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), Math.PI / 2);

const intoModel = new Quaternion();
const place = new Vector3();

/**
 * A vehicle as it is drawn: one mesh for its body, one for its wheels, one for each kind of detail. The single pieces
 * are kept in their places for the moment at which the vehicle flies apart.
 */
export class VehicleModel {
  readonly g: Group;
  readonly parts: Mesh[];
  readonly wheels: Mesh[];
  readonly spec: RoadVehicleSpec;
  readonly type: RoadVehicleType;
  /** Never drawn: holds the pieces that others are drawn for. */
  readonly detailRoot = new Group();
  readonly fittings: FittingsBatch;
  /** Number of small things on it. */
  readonly details: number;
  private readonly body: Mesh;
  private readonly drawnWheels: InstancedMesh;
  /** Wheels and details as they are drawn. A replay shows them with the body: each by itself would fill its tape. */
  private readonly batches: InstancedMesh[] = [];

  constructor({ g, parts, details, wheels, spec, type }: VehicleAssembly) {
    this.g = g;
    this.parts = parts;
    this.wheels = wheels;
    this.spec = spec;
    this.type = type;
    decorateRoadVehicle(parts, type);
    this.fittings = new FittingsBatch(g, parts);
    this.details = details.length + this.fittings.count;
    for (const batch of groupAlike(details)) this.drawDetails(batch);
    this.body = this.mergeBody();
    this.drawnWheels = this.drawTogether(wheels);
    this.body.userData.batches = this.batches;
  }

  /** Rolls all wheels forward by an angle. */
  spinWheels(angle: number): void {
    if (angle === 0) return;
    for (let index = 0; index < this.wheels.length; index++) {
      const wheel = this.wheels[index]!;
      wheel.rotateY(-angle);
      redraw(wheel, this.drawnWheels, index);
    }
  }

  /** Puts the wheels where their springs and the steering have them. */
  poseWheels(vehicle: RaycastVehicle): void {
    intoModel.copy(this.g.quaternion).invert();
    for (let index = 0; index < this.wheels.length; index++) {
      const wheel = this.wheels[index]!;
      const info = vehicle.wheelInfos[index]!;
      // cannon-es forgets the contact when it brings the place up to date.
      const { isInContact } = info;
      vehicle.updateWheelTransform(index);
      info.isInContact = isInContact;
      const { position, quaternion } = info.worldTransform;
      const { side } = wheel.userData as WheelMarks;
      wheel.position
        .copy(position as unknown as Vector3)
        .sub(this.g.position)
        .applyQuaternion(intoModel);
      // The springs may hang closer to the middle than the wheels.
      wheel.position.x = side * (this.spec.width / 2 + WHEEL_OUTSIDE);
      wheel.quaternion
        .copy(quaternion as unknown as Quaternion)
        .premultiply(intoModel)
        .multiply(QUARTER_TURN);
      this.redrawWheel(index);
    }
  }

  /** Lets the springs of a standing vehicle reach uneven ground. */
  restWheels(ground: GroundFrame): void {
    const { g, wheels, spec } = this;
    for (let index = 0; index < wheels.length; index++) {
      const wheel = wheels[index]!;
      place.copy(wheel.position).setY(0).applyQuaternion(g.quaternion).add(g.position);
      wheel.position.y = spec.wheelRadius + clamp(-ground.altitude(place), -SPRING_TRAVEL, SPRING_TRAVEL);
      this.redrawWheel(index);
    }
  }

  dispose(): void {
    this.fittings.dispose();
    this.body.geometry.dispose();
    for (const child of this.g.children) if (child instanceof InstancedMesh) child.dispose();
  }

  /** The hub follows its wheel. */
  private redrawWheel(index: number): void {
    const wheel = this.wheels[index]!;
    const { hub, side } = wheel.userData as WheelMarks;
    redraw(wheel, this.drawnWheels, index);
    hub.position
      .set(0, -HUB_OUTSIDE * side, 0)
      .applyQuaternion(wheel.quaternion)
      .add(wheel.position);
    hub.quaternion.copy(wheel.quaternion);
    const { mesh, index: drawn } = hub.userData.roadBatch as DetailPlace;
    redraw(hub, mesh, drawn);
  }

  private drawDetails(pieces: readonly Mesh[]): void {
    const mesh = this.drawTogether(pieces);
    mesh.userData.roadDetail = true;
    for (const [index, piece] of pieces.entries()) piece.userData.roadBatch = { mesh, index } satisfies DetailPlace;
  }

  private drawTogether(pieces: readonly Mesh[]): InstancedMesh {
    const [first] = pieces as [Mesh, ...Mesh[]];
    const batch = new InstancedMesh(first.geometry, first.material, pieces.length);
    batch.instanceMatrix.setUsage(DynamicDrawUsage);
    for (const [index, piece] of pieces.entries()) {
      redraw(piece, batch, index);
      this.detailRoot.add(piece);
    }
    batch.userData.isInBody = true;
    this.batches.push(batch);
    return this.show(batch);
  }

  /** Whatever still hangs in the model itself is its body. */
  private mergeBody(): Mesh {
    const pieces = this.parts.filter((piece) => piece.parent === this.g && !this.wheels.includes(piece));
    const shape = mergePartGeometries(
      pieces.map((piece) => {
        piece.updateMatrix();
        const { color } = piece.material as MeshStandardMaterial;
        return { shape: piece.geometry, colour: color, matrix: piece.matrix };
      }),
    );
    this.detailRoot.add(...pieces);
    return this.show(new Mesh(shape, vehicleMaterial));
  }

  private show<T extends Object3D>(drawn: T): T {
    drawn.castShadow = true;
    drawn.receiveShadow = true;
    this.g.add(drawn);
    return drawn;
  }
}

function redraw(piece: Mesh, batch: InstancedMesh, index: number): void {
  piece.updateMatrix();
  placeInstance(batch, index, piece.matrix);
}

/** Pieces of one shape and colour are drawn in one go. */
function groupAlike(pieces: readonly Mesh[]): Mesh[][] {
  const groups = new Map<string, Mesh[]>();
  for (const piece of pieces) {
    fileUnder(groups, `${piece.geometry.uuid} ${(piece.material as MeshStandardMaterial).uuid}`, piece);
  }
  return [...groups.values()];
}

export function assembleVehicleModel(assembly: VehicleAssembly): VehicleModel {
  return new VehicleModel(assembly);
}

/** Draws no random numbers: the type, the paint and the climate decide everything. */
export function buildRoadVehicleModel(
  kit: VehicleKit,
  type: RoadVehicleType = 'car',
  paint = 0xbba554,
  climate?: string,
): VehicleModel {
  const spec = ROAD_VEHICLE_SPECS[type];
  const pieces = new VehiclePieces(kit);
  pieces.box(VehicleColours.dark, [spec.width - 0.3, 0.35, spec.length], [0, 1.15, 0]);
  vehicleBodies[type](pieces, paint);
  addClimateGear(pieces, spec, climate);
  addRunningGear(pieces, spec);
  addEnds(pieces, spec);
  const { g, parts, details, wheels } = pieces;
  return assembleVehicleModel({ g, parts, details, wheels, spec, type });
}
