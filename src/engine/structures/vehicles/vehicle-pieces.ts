import { type BufferGeometry, Group, type Mesh, type Object3D } from 'three';
import type { Triple } from '../../../math/vectors';
import type { FleetForms } from '../../../models/fleet/fleet-forms';
import type { MeshKit } from '../../../models/kit/mesh-kit';
import { structureMaterial } from '../model/structure-geometry';

export interface VehicleKit extends MeshKit {
  forms?: FleetForms;
}

/** Along which of the vehicle's axes a cylinder lies; upright without one. */
type CylinderAxis = 'x' | 'z';

const QUARTER = Math.PI / 2;

/**
 * The pieces of a vehicle while it is put together: x to its right, y up from the ground, z to its front, in metres.
 * Their order is part of the model: decorators know the body by its place in the list.
 */
export class VehiclePieces {
  readonly g = new Group();
  /** All of them, in the order of their making. */
  readonly parts: Mesh[] = [];
  /** Those that are drawn from near by only. */
  readonly details: Mesh[] = [];
  readonly wheels: Mesh[] = [];

  constructor(private readonly kit: VehicleKit) {}

  box(colour: number, size: Readonly<Triple>, position: Readonly<Triple>, parent: Object3D = this.g): Mesh {
    const [, height, length] = size;
    const form = height < 0.35 ? 'panel' : height > 1 && length < 4 ? 'cabin' : 'armor';
    return this.add(form, this.kit.GEO.box, colour, size, position, parent);
  }

  /** The size is that of the upright cylinder: width, length of the axis, width. */
  cylinder(
    colour: number,
    size: Readonly<Triple>,
    position: Readonly<Triple>,
    axis?: CylinderAxis,
    parent: Object3D = this.g,
  ): Mesh {
    return lay(this.add('cylinder', this.kit.GEO.cyl, colour, size, position, parent), axis);
  }

  wheel(colour: number, size: Readonly<Triple>, position: Readonly<Triple>): Mesh {
    const wheel = lay(this.add('wheel', this.kit.GEO.cyl, colour, size, position, this.g), 'x');
    this.wheels.push(wheel);
    return wheel;
  }

  detailBox(colour: number, size: Readonly<Triple>, position: Readonly<Triple>): Mesh {
    return this.detail(this.box(colour, size, position));
  }

  detailCylinder(colour: number, size: Readonly<Triple>, position: Readonly<Triple>, axis?: CylinderAxis): Mesh {
    return this.detail(this.cylinder(colour, size, position, axis));
  }

  private detail(piece: Mesh): Mesh {
    this.details.push(piece);
    return piece;
  }

  private add(
    form: string,
    plain: BufferGeometry,
    colour: number,
    size: Readonly<Triple>,
    position: Readonly<Triple>,
    parent: Object3D,
  ): Mesh {
    const { M, forms } = this.kit;
    const piece = M(forms?.fleetForm(form, plain) ?? plain, colour, ...size, ...position, parent);
    // As matte as the body that the pieces are merged into, or they would change their colour when it breaks.
    piece.material = structureMaterial(colour);
    this.parts.push(piece);
    return piece;
  }
}

function lay(piece: Mesh, axis?: CylinderAxis): Mesh {
  if (axis === 'x') piece.rotation.z = QUARTER;
  if (axis === 'z') piece.rotation.x = QUARTER;
  return piece;
}
