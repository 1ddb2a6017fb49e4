/*
 * Makes the dynamic bodies of things that have come loose and puts them into the world. A fragment
 * gets its shapes from its marks, is shifted to its centre of mass, and only then takes the pose
 * of its mesh. Where that shift matters, the body remembers the way back to the model's origin,
 * which `sync` needs to draw the mesh in the right place.
 */
import { type Body, Cylinder, Sphere, Vec3 } from 'cannon-es';
import type { Point3 } from '../../../math/vectors';
import type { FragmentMarks } from '../../contracts/fragment-marks';
import type { PhysicsHost, Posed } from '../../contracts/physics-host';
import { quat, vec } from '../vectors';
import { BlockShape } from './block-shape';
import { MarkedBody } from './marked-body';
import { balance } from './mass-centre';
import { block, convex } from './standing-bodies';

/** Smallest half extent, m: thinner boxes slip through each other. */
const THINNEST = 0.12;
const THINNEST_EXACT = 0.025;
const SMALLEST_VOLUME = 0.02; // m³
const SMALLEST_SHIFT = 0.001; // m
const ORIGIN: Point3 = { x: 0, y: 0, z: 0 };

/** The dynamic body of a detached fragment, made as its marks say. */
export function fragmentBody(
  host: PhysicsHost,
  mesh: Posed & { userData: FragmentMarks },
  size: Point3,
  velocity?: Point3,
  angularVelocity?: Point3,
  density = 70,
): Body {
  const marks = mesh.userData;
  // Mass goes by the full box even when the shape is a hull or a sphere. A chip of 0.1 × 0.5 × 0.2
  // m counts as 0.02 m³, not 0.01, and weighs 1.4 kg at the default density.
  const volume = Math.max(SMALLEST_VOLUME, size.x * size.y * size.z);
  const body = new MarkedBody({
    mass: marks.debrisMass ?? volume * density,
    linearDamping: 0.07,
    angularDamping: 0.2,
    sleepSpeedLimit: 0.25,
    sleepTimeLimit: 1.2,
  });
  if (marks.exactBox) body.material = marks.looseMasonry ? host.masonryMaterial : host.world.defaultMaterial;
  addFragmentShapes(body, marks, size);
  // Needs the shapes, and must come before the pose, because it moves their offsets within the
  // body.
  const middle = balance(body);
  if (velocity) body.velocity.copy(vec(velocity));
  if (angularVelocity) body.angularVelocity.copy(vec(angularVelocity));
  release(host, body, mesh);
  if (middle.length() < SMALLEST_SHIFT) return body;
  // With the centre of mass at x = 1 and an unturned mesh at x = 10, the body stands at 11 and
  // keeps -1, so the mesh is still drawn at 10. The world point has to be taken before the
  // position changes.
  body.modelOrigin = middle.negate();
  body.position.copy(body.pointToWorldFrame(middle));
  return body;
}

/**
 * The first mark that is set decides: compound pieces, then a sphere, then a hull, and otherwise a
 * box.
 */
function addFragmentShapes(body: Body, marks: FragmentMarks, size: Point3): void {
  if (marks.compoundDebris) {
    for (const piece of marks.compoundDebris) {
      const [width, height, depth] = piece.size;
      const [x, y, z] = piece.position;
      const [qx, qy, qz, qw] = piece.quaternion;
      const extent = { x: width, y: height, z: depth };
      const rotation = { x: qx, y: qy, z: qz, w: qw };
      if (piece.convex) convex(body, extent, { x, y, z }, rotation, piece.convex);
      else block(body, extent, { x, y, z }, rotation);
    }
  } else if (marks.sphereRadius) {
    body.addShape(new Sphere(marks.sphereRadius));
  } else if (marks.convex) {
    convex(body, size, ORIGIN, undefined, marks.convex);
  } else {
    // A side of 0.1 m keeps its half of 0.05 in an exact box, but grows to 0.12 in any other. The
    // mass does not follow.
    const thinnest = marks.exactBox ? THINNEST_EXACT : THINNEST;
    const half = (side: number): number => Math.max(thinnest, side / 2);
    body.addShape(new BlockShape(new Vec3(half(size.x), half(size.y), half(size.z))));
  }
}

/** A dynamic cylinder along the body's up axis. */
export function cylinder(host: PhysicsHost, mesh: Posed, radius: number, height: number, density = 100): Body {
  const body = new MarkedBody({
    mass: Math.PI * radius * radius * height * density,
    linearDamping: 0.04,
    angularDamping: 0.12,
    sleepSpeedLimit: 0.2,
    sleepTimeLimit: 1.5,
  });
  body.blastTransmission = 0.45;
  // The cylinder is centred on the origin, so it needs no `balance` and no `modelOrigin`.
  body.addShape(new Cylinder(radius, radius, height, 12));
  return release(host, body, mesh);
}

/** The pose comes after the shapes: cannon-es takes the inertia from the bounds in the world. */
function release({ world }: PhysicsHost, body: Body, { position, quaternion }: Posed): Body {
  body.position.copy(vec(position));
  body.quaternion.copy(quat(quaternion));
  body.updateInertiaWorld(true);
  // Copying into the position does not raise this flag, and the old bounds belong to another pose.
  body.aabbNeedsUpdate = true;
  world.addBody(body);
  return body;
}
