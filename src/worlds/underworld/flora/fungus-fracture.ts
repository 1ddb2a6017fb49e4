import { Mesh, type Object3D, Vector3 } from 'three';
import type { DebrisPool } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';
import { CAP, type FloraEntry, FUNGI, upFungus } from './fungus';
import { CAP_WEDGES, fungusFragmentMaterials, LEAF, STEM_PIECE, WEDGE_ANGLE } from './fungus-pieces';
import { SporeClouds } from './spore-clouds';

export type BreakMode = 'blast' | 'crush' | 'uproot';

const DENSITY = 8; // kg/m³
/** Enough for the one wedge of a cap that gets a body, kg. */
const RUBBLE_MASS = 65;
/** How fast the wedges rise, m/s. */
const WEDGE_LIFT: Record<BreakMode, number> = { blast: 2.3, crush: 0.5, uproot: -0.5 };
/** Middle and length as shares of the height; speeds in m/s, spin in rad/s. */
const STEM_HALVES = [
  { middle: 0.17, length: 0.26, push: 0.4, lift: 1, spin: 0.15 },
  { middle: 0.46, length: 0.3, push: 1.8, lift: 2, spin: 0.7 },
] as const;
const CRUSH_AXIS = new Vector3(1, 0, 0.2).normalize();

/** Breaks a fungus into wedges and stem pieces or leaves, with a puff of spores. */
export class FungusFracture {
  private readonly counts = { capPieces: 0, stemPieces: 0, uprooted: 0, crushed: 0 };
  private readonly spores: SporeClouds;

  constructor(
    private readonly scene: Object3D,
    private readonly fragments: Pick<DebrisPool, 'add'>,
  ) {
    this.spores = new SporeClouds(scene);
  }

  break(entry: FloraEntry, impact: Readonly<Point3>, mode: BreakMode): void {
    const { phase, kind } = entry;
    const cap = upFungus(entry, CAP.height, new Vector3());
    const away = cap.clone().sub(impact).setY(0);
    if (away.length() < 0.1) away.set(Math.sin(phase), 0, Math.cos(phase));
    away.normalize();
    if (mode === 'uproot') this.counts.uprooted++;
    if (mode === 'crush') this.counts.crushed++;
    if (FUNGI[kind].hasCap) {
      const isFromBelow = mode === 'uproot' || impact.y < entry.pos.y + 0.49 * entry.height;
      this.splitCap(entry, cap, away, mode, mode === 'crush' ? 1.4 : isFromBelow ? 0.8 : 3.5);
      this.snapStem(entry, away, mode);
    } else this.shedLeaves(entry, away);
    this.spores.puff(cap, CAP.radius * entry.width, phase, fungusFragmentMaterials(kind).spores);
  }

  update(dt: number): void {
    this.spores.update(dt);
  }

  /** For the shaders' warm-up. */
  samples(): Object3D[] {
    const { cap, stem } = fungusFragmentMaterials('umbrella');
    const pieces = [new Mesh(CAP_WEDGES[0]!.geometry, cap), new Mesh(STEM_PIECE, stem)];
    // Two of each, so that their batches are compiled too.
    return [...pieces, ...pieces.map((piece) => piece.clone())];
  }

  state() {
    return { ...this.counts, sporeBursts: this.spores.bursts, sporeClouds: this.spores.drifting };
  }

  private splitCap(
    { kind, width, height, phase }: FloraEntry,
    cap: Vector3,
    away: Vector3,
    mode: BreakMode,
    speed: number,
  ): void {
    CAP_WEDGES.forEach((wedge, index) => {
      const mesh = new Mesh(wedge.geometry, fungusFragmentMaterials(kind).cap);
      mesh.scale.set(CAP.radius * width, 0.23 * height, CAP.radius * width);
      mesh.position.multiplyVectors(wedge.centre, mesh.scale).add(cap);
      if (index === 0 && mode !== 'crush')
        Object.assign(mesh.userData, { fragmentRole: 'rubble', debrisMass: RUBBLE_MASS });
      const velocity = new Vector3().setFromCylindricalCoords(speed, (index + 0.5) * WEDGE_ANGLE, WEDGE_LIFT[mode]);
      if (mode === 'blast') velocity.addScaledVector(away, 2);
      const spin = { x: 0.4 + 0.3 * index, y: 0.5 * Math.sin(phase + index), z: 0.7 - 0.4 * index };
      this.drop(mesh, 'cap', wedge.size.clone().multiply(mesh.scale), velocity, spin);
      this.counts.capPieces++;
    });
  }

  private snapStem(entry: FloraEntry, away: Vector3, mode: BreakMode): void {
    const { height } = entry;
    for (const { middle, length, push, lift, spin } of STEM_HALVES) {
      const mesh = new Mesh(STEM_PIECE, fungusFragmentMaterials(entry.kind).stem);
      mesh.scale.set(0.42, length, 0.42).multiplyScalar(height);
      upFungus(entry, middle, mesh.position);
      if (mode === 'crush') mesh.quaternion.setFromAxisAngle(CRUSH_AXIS, 1.1);
      const velocity = away
        .clone()
        .multiplyScalar(push)
        .setY(mode === 'uproot' ? -1 : lift);
      this.drop(mesh, 'stem', new Vector3(0.13, length, 0.13).multiplyScalar(height), velocity, {
        x: spin,
        y: 0.1,
        z: 0.8,
      });
      this.counts.stemPieces++;
    }
  }

  private shedLeaves(entry: FloraEntry, away: Vector3): void {
    for (let side = -1; side <= 1; side++) {
      const mesh = new Mesh(LEAF, fungusFragmentMaterials(entry.kind).leaf);
      mesh.scale.set(0.12 * entry.width, 0.24 * entry.height, 0.09);
      upFungus(entry, 0.35, mesh.position).x += 0.18 * side * entry.width;
      mesh.rotation.z = 0.7 * side;
      this.drop(
        mesh,
        'leaf',
        mesh.scale,
        away
          .clone()
          .multiplyScalar(1.1 + 0.4 * side)
          .setY(1),
        { x: 0.4, y: 0.6, z: 0.5 },
      );
    }
  }

  private drop(mesh: Mesh, role: 'cap' | 'stem' | 'leaf', size: Point3, velocity: Point3, spin: Point3): void {
    mesh.userData = { fungusFragment: role, fragmentRole: 'cosmetic', debrisDensity: DENSITY, ...mesh.userData };
    this.scene.add(mesh);
    this.fragments.add(mesh, size, velocity, spin);
  }
}
