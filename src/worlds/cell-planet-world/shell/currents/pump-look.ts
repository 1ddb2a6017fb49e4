import {
  type BufferGeometry,
  CatmullRomCurve3,
  Color,
  Group,
  IcosahedronGeometry,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  SphereGeometry,
  TubeGeometry,
  type Vector3,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import type { SurfaceFrame } from '../../../../engine/contracts/spherical-surface';
import { addMesh, letRoundsPass, listOf, TissueMaterial } from '../../../cell-creatures';
import { smoothNormalsByPosition } from '../convex';
import { groundBand, OVER_GROUND } from '../ground-band';
import { PatternedTissue } from '../patterned-tissue';
import { PUMP_TUNING, type PumpPhase } from './pump-cycle';

interface DrawnPump {
  readonly id: string;
  readonly pos: Vector3;
  readonly frame: SurfaceFrame;
  point(u: number, v: number, height: number): Vector3;
}

interface RimSegment {
  readonly geometry: BufferGeometry;
  readonly position: Vector3;
  readonly descriptor: { readonly id: string };
}

const SPHERE = new SphereGeometry(1, 20, 14);
const VALVE = new IcosahedronGeometry(1, 3);
const SOFT = { calm: new Color(0x86b8a7), charged: new Color(0xa9cdb1), swollen: new Color(0xe3bf91) };
/** Muscle fibres from tip to root, and a paler tip. */
const FIBRES = {
  name: 'pump-fibres',
  paint: /* glsl */ `
float fibre = smoothstep(0.55, 1.0, sin(11.0 * atan(vLocal.z, vLocal.x) + 1.5 * sin(4.0 * vLocal.y)));
diffuseColor.rgb *= 0.78 + 0.3 * vLocal.y - 0.26 * fibre * (1.0 - vLocal.y * vLocal.y);
diffuseColor.a = min(1.0, diffuseColor.a * (1.0 + 0.3 * fibre));`,
};
/** Folds that run into a dark hole: the place to stand. */
const FOLDS = {
  name: 'pump-throat',
  paint: /* glsl */ `
float away = length(vLocal.xz);
float fold = abs(sin(9.0 * atan(vLocal.z, vLocal.x + 1e-5) + 0.7 * away));
diffuseColor.rgb *= (0.05 + 0.95 * smoothstep(1.2, 5.6, away)) * (0.55 + 0.6 * fold) * (1.0 + 0.15 * sin(4.5 * away));`,
};
/** It ends under the rim, m. */
const THROAT = { radius: 6.4, calm: new Color(0x4f9c8a) };
/** m: from the middle line to the outer ones, and half the thickness of each. */
const GUIDE = { aside: 2.2, thickness: 0.13, arrowThickness: 0.24, arrows: [12, 26, 40] };

/** How full of breath it is, 0..1. */
function fullness({ phase, progress }: PumpPhase): number {
  if (phase === 'inhale') return 0.25 + 0.25 * progress;
  if (phase === 'swell') return 0.5 + 0.5 * progress;
  return phase === 'eject' ? 1 - progress : 0.1;
}

/** Tubes, since a line of one pixel is lost on a phone. */
function strokes(lines: readonly Vector3[][], thickness: number): BufferGeometry {
  const curves = lines.map((points) => new CatmullRomCurve3(points));
  return mergeGeometries(curves.map((curve) => new TubeGeometry(curve, 2 * curve.points.length, thickness, 5)));
}

function jetLines(pump: DrawnPump): Vector3[][] {
  const along = (aside: number, share: number) =>
    pump.point(aside, PUMP_TUNING.jetLength * share, 1.2 + 1.2 * Math.sin(Math.PI * share));
  return [-GUIDE.aside, 0, GUIDE.aside].map((aside) => listOf(15, (index) => along(aside, index / 14)));
}

function arrowheads(pump: DrawnPump): Vector3[][] {
  return GUIDE.arrows.flatMap((ahead) =>
    [-GUIDE.aside, GUIDE.aside].map((wing) => [pump.point(wing, ahead, 1.4), pump.point(0, ahead + 3, 1.4)]),
  );
}

/** A pump's meshes. Rim and valve stand still, and answer for its contacts. */
export class PumpLook {
  readonly root = new Group();
  /** What breaks: all but the guide of the jet. */
  readonly flesh = new Group();
  readonly hardMeshes: readonly Mesh[];
  readonly valve: Mesh;
  private readonly lungs: readonly Mesh[];
  private readonly petals: readonly { pivot: Group; mesh: Mesh }[];
  private readonly throat: Mesh;
  private readonly guides: readonly Mesh[];
  private readonly materials = {
    rim: new TissueMaterial({ color: 0x638b80, roughness: 0.46, metalness: 0.04, emissive: 0x284d41 }),
    soft: new PatternedTissue(FIBRES, {
      roughness: 0.3,
      emissive: 0x45755c,
      opacity: 0.68,
      transparent: true,
      depthWrite: false,
    }),
    valve: new TissueMaterial({ color: 0xd28c8c, roughness: 0.28, emissive: 0x962f43, transparent: true }),
    throat: new PatternedTissue(FOLDS, { roughness: 0.55, ...OVER_GROUND }),
    guide: new MeshBasicMaterial({ color: 0xe6d6a0, opacity: 0.15, transparent: true, depthWrite: false }),
  };

  constructor(parent: Object3D, pump: DrawnPump, rim: readonly RimSegment[]) {
    const { materials, root, flesh } = this;
    const { id } = pump;
    const soft = new Group();
    root.name = id;
    soft.position.copy(pump.pos);
    soft.quaternion.copy(pump.frame.quaternion);
    parent.add(root.add(flesh.add(soft)));

    this.hardMeshes = rim.map(({ geometry, position, descriptor }) => {
      const mesh = addMesh(flesh, smoothNormalsByPosition(geometry), materials.rim, position.toArray());
      return Object.assign(mesh, { name: descriptor.id, castShadow: true });
    });
    this.lungs = [-1, 1].map((side) =>
      Object.assign(addMesh(soft, SPHERE, materials.soft, [9.2 * side, 2.1, -1.3]), { name: `${id}-soft-lung` }),
    );
    this.petals = listOf(6, (index) => {
      const angle = (index * Math.PI) / 3;
      const pivot = new Group();
      pivot.position.set(6.4 * Math.cos(angle), 0.65, 6.4 * Math.sin(angle));
      pivot.rotation.y = -angle;
      soft.add(pivot);
      return { pivot, mesh: addMesh(pivot, SPHERE, materials.soft, [1.2, 1.8, 0], [1.5, 3.1, 1.25]) };
    });
    for (const mesh of [...this.lungs, ...this.petals.map((petal) => petal.mesh)]) letRoundsPass(mesh);

    const floor = groundBand((u, v, lift) => soft.worldToLocal(pump.point(u, v, lift)), 0, THROAT.radius);
    this.throat = addMesh(soft, floor, materials.throat);

    // It sits inside a lung, whose skin would dim it: so it counts as clear, and is drawn after that.
    materials.valve.innerGlow = 0.3;
    this.valve = addMesh(soft, VALVE, materials.valve, [-7.2, 3.65, -1.8], [1.35, 1.55, 1.25]);
    Object.assign(this.valve, { name: `${id}-pink-valve`, castShadow: true, renderOrder: 1 });

    const guide = (name: string, geometry: BufferGeometry) =>
      Object.assign(new Mesh(geometry, materials.guide), { name: `${id}-${name}` });
    this.guides = [
      guide('flow-direction', strokes(jetLines(pump), GUIDE.thickness)),
      guide('flow-arrowheads', strokes(arrowheads(pump), GUIDE.arrowThickness)),
    ];
    root.add(...this.guides).updateWorldMatrix(true, true);
  }

  pose(breath: PumpPhase, isCharged: boolean, flash: number): void {
    const { rim, soft, valve, throat, guide } = this.materials;
    const { phase, progress, envelope } = breath;
    const full = fullness(breath);
    const isSwelling = phase === 'swell';
    const swelling = isSwelling ? progress : 0;
    for (const lung of this.lungs) {
      lung.scale.set(2.4 * (1 + 0.28 * full), 2.4 + 2.1 * full, 4.1);
      lung.position.y = 1.9 + 0.8 * full;
      lung.rotation.z = Math.sign(lung.position.x) * (0.1 + 0.1 * full);
    }
    for (const { pivot, mesh } of this.petals) {
      pivot.rotation.z = phase === 'eject' ? -0.7 + 0.35 * progress : 0.1 + 0.35 * full;
      mesh.scale.y = 2.6 + 0.8 * full;
    }
    soft.color.lerpColors(isCharged ? SOFT.charged : SOFT.calm, SOFT.swollen, 0.58 * swelling);
    soft.emissiveIntensity = 0.1 + 0.22 * full;
    valve.emissiveIntensity = 0.25 + (isCharged && !isSwelling ? 0.65 : 0.9 * swelling) + flash;
    throat.color.lerpColors(THROAT.calm, SOFT.swollen, full ** 3);
    rim.emissiveIntensity = 0.1 + 0.2 * swelling;
    if (phase === 'eject') guide.opacity = 0.5 * envelope;
    else guide.opacity = isSwelling ? 0.14 + 0.28 * progress : 0.05;
  }

  dispose(): void {
    this.root.removeFromParent();
    for (const { geometry } of [...this.hardMeshes, ...this.guides, this.throat]) geometry.dispose();
    for (const material of Object.values(this.materials)) material.dispose();
  }
}
