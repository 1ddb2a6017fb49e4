/** The three creatures' parts, in their own frame, and how each of them moves. */

import {
  CylinderGeometry,
  InstancedMesh,
  type Material,
  Matrix4,
  type Mesh,
  type Object3D,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import { UP } from '../../../../math/axes';
import { addMesh, CELL_PALETTE, cellShellMaterial, listOf, TissueMaterial } from '../../../cell-creatures';
import type { FaunaKind, FaunaPose } from './fauna-kinds';

export type FaunaShapes = ReturnType<typeof faunaShapes>;

/**
 * What a builder hands back: the parts others need by role, and the one function that moves all
 * parts. The meshes are made once, and `pose` only changes their transforms and uniforms.
 */
export interface FaunaBody {
  /** They rest on the ground. */
  readonly supportMeshes: readonly Mesh[];
  readonly internal: readonly Mesh[];
  /**
   * Its place in the world is reported as the point of the creature's face.
   */
  readonly nose: Mesh;
  readonly envelope?: Mesh;
  /** True when the support meshes have changed. */
  pose(pose: FaunaPose): boolean;
}

const FEET = 6;

/**
 * Scratch for all amoebas; `setMatrixAt` copies the numbers out, so one matrix serves every foot.
 */
const footMatrix = new Matrix4();
const along = new Vector3();

/** Shared by all creatures. */
export function faunaShapes(quality: number) {
  // The spheres have radius 1, so a mesh's scale gives its half sizes in metres. The rod is 1 long
  // and centred on its middle, which is why the polyp's stems are placed by their middles.
  const isPlain = quality === 0;
  return {
    isPlain,
    sphere: isPlain ? new SphereGeometry(1, 10, 7) : new SphereGeometry(1, 16, 11),
    lowSphere: new SphereGeometry(1, 8, 6),
    ring: new TorusGeometry(1, 0.16, 5, isPlain ? 12 : 18),
    rod: new CylinderGeometry(1, 1, 1, 5),
  };
}

function flesh(color: number): Material {
  return new TissueMaterial({ color, roughness: 0.42, metalness: 0.01 });
}

function buildAmoeba(root: Object3D, { sphere, lowSphere, ring }: FaunaShapes): FaunaBody {
  // Without depth writing the jelly does not block what is drawn after it.
  const jelly = new TissueMaterial({
    color: 0x79b4a0,
    roughness: 0.42,
    opacity: 0.42,
    transparent: true,
    depthWrite: false,
  });
  const body = addMesh(root, sphere, jelly, [0, 0.76, -0.16], [1.7, 0.64, 2.15]);
  const nucleus = addMesh(root, lowSphere, flesh(CELL_PALETTE.rose), [0.2, 0.83, -0.37], [0.5, 0.38, 0.63]);
  const feet = new InstancedMesh(lowSphere, flesh(CELL_PALETTE.jade), FEET);
  const nose = addMesh(root, ring, flesh(CELL_PALETTE.pearl), [0, 0.63, 1.89], [0.43, 0.26, 0.4]);
  const mouth = addMesh(root, lowSphere, flesh(0x29444b), [0, 0.63, 1.91], [0.29, 0.16, 0.08]);
  const amber = flesh(CELL_PALETTE.amber);
  const eyes = [-0.5, 0.5].map((x) => addMesh(root, lowSphere, amber, [x, 0.9, 1.4], [0.12, 0.13, 0.16]));
  body.renderOrder = 3;
  nose.name = 'fauna-forward-mouth';
  root.add(feet);
  // Starts true so that the first pose lays out the feet even if the creature is at rest.
  let feetMove = true;
  return {
    supportMeshes: [feet],
    internal: [nucleus],
    nose,
    pose({ moving, stride, open, feedPulse }) {
      const heave = moving ? Math.sin(stride) : 0;
      // With each heave the body widens as it shortens. Drawn in completely, its half-height falls
      // from 0.64 to about 0.44.
      body.scale.set(1.7 * (1 + 0.055 * heave), 0.64 * (0.68 + 0.32 * open), 2.15 * (1 - 0.045 * heave));
      // Keeps the underside 0.12 above the ground while the height changes: the middle is at 0.76
      // when open and near 0.56 when closed. The inner parts and the face ride at fixed offsets
      // from it.
      const middle = 0.12 + body.scale.y;
      body.position.y = middle;
      nucleus.position.y = middle + 0.07;
      nose.position.y = mouth.position.y = middle - 0.13;
      nose.scale.y = 0.18 + 0.09 * open + 0.04 * feedPulse;
      for (const eye of eyes) eye.position.y = middle + 0.14;
      // One more pass after a stop puts the feet back in their resting places; from then on they
      // are left alone.
      if (!moving && !feetMove) return false;
      feetMove = moving;
      for (let foot = 0; foot < FEET; foot++) {
        const angle = (2 * Math.PI * foot) / FEET + 0.25;
        // Each foot trails the one before it by 0.8 rad and reaches up to 0.18 in or out.
        const reach = moving ? 0.18 * Math.sin(stride - 0.8 * foot) : 0;
        footMatrix.makeScale(0.55, 0.11, 0.72);
        feet.setMatrixAt(
          foot,
          footMatrix.setPosition(Math.cos(angle) * (1.48 + reach), 0.11, Math.sin(angle) * (1.86 + reach)),
        );
      }
      // The instance matrices are uploaded again only when this is set.
      feet.instanceMatrix.needsUpdate = true;
      return true;
    },
  };
}

function buildVesicle(root: Object3D, { sphere, lowSphere, ring, isPlain }: FaunaShapes): FaunaBody {
  const skin = cellShellMaterial(0x95cfc6, { centre: 0.045, rim: 0.43 });
  const envelope = addMesh(root, sphere, skin, [0, 0, 0], [2.45, 1.9, 2.08]);
  const [pearl, amber] = [flesh(CELL_PALETTE.pearl), flesh(CELL_PALETTE.amber)];
  const nucleus = addMesh(root, lowSphere, flesh(CELL_PALETTE.rose), [-0.25, 0.12, 0.1], [0.68, 0.65, 0.62]);
  const granules = listOf(isPlain ? 2 : 4, (index) => {
    const isOdd = index % 2 === 1;
    const place = [1.2 * Math.cos(2.4 * index), 0.8 * Math.sin(2.4 * index), isOdd ? 0.7 : -0.65] as const;
    return addMesh(root, lowSphere, isOdd ? amber : pearl, place, [0.24, 0.31, 0.5]);
  });
  const nose = addMesh(root, ring, pearl, [0, 0.06, 2], [0.23, 0.23, 0.18]);
  envelope.renderOrder = 8;
  nose.name = 'fauna-leading-pore';
  // It floats, so nothing supports it and its pose never reports a change there.
  return {
    supportMeshes: [],
    internal: [nucleus, ...granules],
    nose,
    envelope,
    pose({ open, feedPulse }) {
      const swell = 1 + 0.028 * feedPulse;
      // Dividing height and depth by the root of the swell keeps the volume: at a full pulse the
      // length grows by 2.8 % and the other two shrink by about 1.4 %.
      envelope.scale.set(2.45 * swell, (1.9 * (0.92 + 0.08 * open)) / Math.sqrt(swell), 2.08 / Math.sqrt(swell));
      skin.uniforms.centre.value = 0.035 + 0.018 * open;
      return false;
    },
  };
}

function buildPolyp(root: Object3D, { lowSphere, rod, isPlain }: FaunaShapes): FaunaBody {
  const [jade, pearl, rose] = [flesh(CELL_PALETTE.jade), flesh(CELL_PALETTE.pearl), flesh(CELL_PALETTE.rose)];
  const pad = addMesh(root, lowSphere, jade, [0, 0.12, 0], [1.1, 0.12, 0.88]);
  const count = isPlain ? 3 : 5;
  const arms = listOf(count, (index) => ({
    angle: (2 * Math.PI * index) / count,
    stem: addMesh(root, rod, jade),
    petal: addMesh(root, lowSphere, index % 2 === 1 ? rose : pearl),
  }));
  // It also serves as the nose, as the polyp has no mouth of its own.
  const nucleus = addMesh(root, lowSphere, flesh(CELL_PALETTE.amber), [0, 0.42, 0.08], [0.25, 0.22, 0.28]);
  return {
    supportMeshes: [pad],
    internal: [nucleus],
    nose: nucleus,
    pose({ open, feedPulse }) {
      for (let index = 0; index < count; index++) {
        const { angle, stem, petal } = arms[index]!;
        const cos = Math.cos(angle);
        const sin = Math.sin(angle);
        // From the foot of the stem to its tip. The first arm rises 0.26 when closed and 1.51 when
        // open; each further arm is up to 0.14 taller.
        along.set(0.12 * feedPulse * Math.cos(2.4 * index), 0.26 + (1.25 + 0.14 * index) * open, 0.1 * open);
        // For now this is the foot of the stem, and the petal is placed from it. Only after that
        // is the stem moved to its middle, half of `along` further on.
        stem.position.set(0.57 * cos, 0.19, 0.5 * sin);
        petal.position
          .set(0.24 * open * cos, 0.09, 0.24 * open * sin)
          .add(stem.position)
          .add(along);
        petal.scale.set(0.22 + 0.15 * open, 0.12 + 0.08 * open, 0.3);
        petal.rotation.set(0.23 * open * sin, angle, 0);
        stem.position.addScaledVector(along, 0.5);
        // The length has to be read before the next line normalizes the vector.
        stem.scale.set(0.065, along.length(), 0.065);
        stem.quaternion.setFromUnitVectors(UP, along.normalize());
      }
      return false;
    },
  };
}

/**
 * Keyed by every kind, so a new kind does not compile until it has a builder.
 */
export const FAUNA_BODIES: Record<FaunaKind, (root: Object3D, shapes: FaunaShapes) => FaunaBody> = {
  amoeba: buildAmoeba,
  vesicle: buildVesicle,
  polyp: buildPolyp,
};
