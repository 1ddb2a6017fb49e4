/*
 * Builds a cell out of separate meshes under one group and moves them as a function of time. The
 * constructor places every part first and only then records the rest poses, from which `pose`
 * works out each frame. Sizes mostly follow the radius, while thin parts follow a clamped detail
 * scale. `pose` handles bobbing, breach and damage itself and hands the inner drift to
 * `CellBreathing`, which exists for living cells alone. Once `fallingControlled` is set, `pose`
 * leaves all of it untouched.
 */
import { Group, type Mesh, type Object3D, SphereGeometry, Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3, type Triple } from '../../../math/vectors';
import { addMesh, addTube, cellMaterial, listOf, type MeshOf } from '../meshes';
import { hexColour } from '../palette';
import { CellBreathing, type MITOCHONDRIA } from './cell-breathing';
import { createDnaHelix, type DnaHelix } from './dna-helix';
import { addMitochondrion } from './mitochondrion';
import { RestPose } from './rest-pose';
import { type CellShellMaterial, cellShellMaterial, GLASS_ORDER, SHELL_SPHERE } from './shell-material';

export interface CellBodyOptions {
  name?: string;
  position?: Point3 | Triple;
  /** m */
  radius?: number;
  color?: number;
  nucleusColor?: number;
  /** rad: cells with different phases don't bob in step. */
  phase?: number;
  /** It breathes, and its organelles drift. */
  living?: boolean;
}

/** Place in radii, yaw and size of each. */
const MITOCHONDRION_PLANS = [
  [-0.59, 0.21, 0.08, 0.4, 0.94],
  [0.48, 0.31, 0.16, -0.9, 0.98],
  [0.49, -0.38, 0.19, 0.8, 0.9],
  [-0.35, -0.43, 0.14, -0.4, 0.85],
] as const satisfies { length: typeof MITOCHONDRIA };
/**
 * Spread evenly round the rim, one every 2π / 13 rad, about 28°.
 */
const STUDS = 13;
/** Opacity of both shells where the eye looks straight at them. */
const CLEAR_CENTRE = 0.045;
/** m, in a cell of detail scale 1. */
const STRAND_RADIUS = 0.105;
const VESICLE_RADIUS = 0.26;

/** A whole cell. Its parts stay single meshes, because a falling cell is broken up by them. */
export class CellBodyRig {
  readonly name: string;
  readonly radius: number;
  readonly color: number;
  /** Half axes of the envelope, m. */
  readonly bodyScale: Vector3;
  /**
   * Carries the nucleus, organelles, reticulum, envelope and studs. The nucleus group in turn
   * holds its skin, the DNA and the nucleolus, so those three follow its drift.
   */
  readonly group = new Group();
  readonly nucleus = new Group();
  readonly nucleusSkin: MeshOf<CellShellMaterial>;
  readonly nucleolus: Mesh;
  readonly dna: DnaHelix;
  /** The four mitochondria, then the vesicles. */
  readonly organelles: Object3D[] = [];
  readonly reticulum: readonly Mesh[];
  readonly envelope: MeshOf<CellShellMaterial>;
  readonly envelopeMaterial: CellShellMaterial;
  readonly studs: readonly Mesh[];
  /** A physics body has taken over: `pose` changes nothing. */
  fallingControlled = false;
  /**
   * rad; it offsets the bobbing here and is also passed to the breathing.
   */
  private readonly phase: number;
  /** Thin parts grow with the cell, within limits. */
  private readonly detail: number;
  private readonly groupAtRest: RestPose;
  private readonly nucleolusAtRest: RestPose;
  /**
   * Unset for a cell that isn't living; `pose` and `state` both go by that.
   */
  private readonly breathing?: CellBreathing;

  constructor(parent: Object3D, options: CellBodyOptions) {
    const { name = '', position, radius = 7.5, color = 0x71cbe4, nucleusColor = 0x2c6e98, phase = 0, living } = options;
    const { group, nucleus, organelles } = this;
    // Radius 7.5 gives 1 and radius 30 gives 4, but radius 3 would give 0.4 and is held at 0.5, so
    // that strands and tubes of small cells don't become too thin.
    const detail = clamp(radius / 7.5, 0.5, 10);
    const radii = (x: number, y: number, z: number): Triple => [x * radius, y * radius, z * radius];
    this.name = group.name = name;
    this.radius = radius;
    this.color = color;
    this.phase = phase;
    this.detail = detail;
    this.bodyScale = new Vector3(...radii(1, 0.77, 0.84));
    if (position) copyPoint(position, group.position);
    parent.add(group);

    group.add(nucleus);
    // The height is a fixed 0.35 m while the other two grow with the radius: at 7.5 the nucleus
    // sits at (-0.75, 0.35, 0.75).
    nucleus.position.set(-0.1 * radius, 0.35, 0.1 * radius);
    const skin = cellShellMaterial(nucleusColor, { centre: CLEAR_CENTRE, rim: 0.42 });
    this.nucleusSkin = addMesh(nucleus, SHELL_SPHERE, skin, undefined, radii(0.34, 0.35, 0.33));
    this.nucleusSkin.renderOrder = GLASS_ORDER.nucleus;
    this.dna = createDnaHelix(nucleus, {
      length: 0.66 * radius,
      radius: 0.095 * radius,
      strandRadius: STRAND_RADIUS * detail,
      rungRadius: 0.055 * detail,
    });
    this.dna.group.rotation.z = -0.3;
    const ball = new SphereGeometry(1, 18, 12);
    this.nucleolus = addMesh(
      nucleus,
      ball,
      cellMaterial(nucleusColor),
      radii(-0.15, 0.2, -0.12),
      radii(0.085, 0.09, 0.075),
    );

    let mitochondrion: Group | undefined;
    // The first is built afresh and each later one borrows from the one before. They must go into
    // `organelles` ahead of the vesicles, because the breathing tells the two kinds apart by index
    // alone. With radius 7.5 the first gets scale 0.22 × 0.94 × 7.5 ≈ 1.55.
    for (const [x, y, z, yaw, size] of MITOCHONDRION_PLANS) {
      mitochondrion = addMitochondrion(group, radii(x, y, z), yaw, 0xdba96b, 0.22 * size * radius, mitochondrion);
      organelles.push(mitochondrion);
    }
    const vesicle = new SphereGeometry(1, 12, 9);
    const vesicleMaterial = cellMaterial(0xb0d2a1, 0x365537);
    for (let k = 0; k < (living ? 10 : 6); k++) {
      // A step of 2.4 rad is close to the golden angle, so neighbours in the count land far apart
      // and no two of the ten coincide. For k = 1 the place is about (-0.36, 0.30, -0.3) radii.
      const place = radii(0.49 * Math.cos(2.4 * k), 0.44 * Math.sin(2.4 * k), -0.3);
      organelles.push(addMesh(group, vesicle, vesicleMaterial, place, VESICLE_RADIUS * detail));
    }
    const reticulumMaterial = cellMaterial(0xb6b3d4, 0x3a354f);
    this.reticulum = listOf(3, (k) => {
      const points = listOf<Triple>(19, (step) => {
        // Nineteen points make 18 steps, from 0.4 rad to about 4.8 rad: an open arc of 252°. Each
        // further tube reaches 0.18 × detail wider and lies 0.13 × detail further back.
        const angle = (1.4 * Math.PI * step) / 18 + 0.4;
        const reach = 0.35 * radius + 0.18 * k * detail;
        return [reach * Math.cos(angle), 0.3 * radius * Math.sin(angle), -0.2 * radius - 0.13 * k * detail];
      });
      return addTube(group, points, 0.09 * detail, reticulumMaterial);
    });

    this.envelopeMaterial = cellShellMaterial(color, { centre: CLEAR_CENTRE, rim: 0.56, breachable: true });
    this.envelope = addMesh(group, SHELL_SPHERE, this.envelopeMaterial, undefined, this.bodyScale.toArray());
    this.envelope.renderOrder = GLASS_ORDER.envelope;
    const stud = new SphereGeometry(1, 8, 6);
    const studMaterial = cellMaterial(color);
    this.studs = listOf(STUDS, (k) => {
      const angle = (2 * Math.PI * k) / STUDS;
      // The ring lies slightly within the envelope's half axes of 1 and 0.77 radii, so the studs
      // are partly sunk into the shell.
      const place = radii(0.96 * Math.cos(angle), 0.73 * Math.sin(angle), -0.15);
      return addMesh(group, stud, studMaterial, place, 0.18 * detail);
    });

    // Has to follow the placing of the group and the nucleolus, since `pose` moves them relative
    // to what is recorded here.
    this.groupAtRest = new RestPose(group);
    this.nucleolusAtRest = new RestPose(this.nucleolus);
    // Last of all, because the breathing reads the finished parts off this very object and records
    // their rest poses at once.
    if (living) this.breathing = new CellBreathing(this, phase);
  }

  /** `breach` opens the envelope and `damage` takes the DNA apart, 0..1 each. World matrices are left to the owner. */
  pose(time: number, options?: Readonly<{ breach?: number; damage?: number }>): void {
    // Returns before anything is written, so the physics body's placing of the group isn't
    // overwritten; breach and damage stay as they were too.
    if (this.fallingControlled) return;
    const damage = options?.damage ?? 0;
    this.groupAtRest.shift(0, 0.32 * Math.sin(0.55 * time + this.phase), 0);
    // A living cell is turned by its owner to stand upright on the planet.
    if (!this.breathing) this.groupAtRest.turn(0, 0, 0.025 * Math.sin(0.38 * time + this.phase));
    this.envelopeMaterial.uniforms.breach.value = options?.breach ?? 0;
    this.dna.pose(damage);
    // Full damage leaves 0.4 of the opacity at the centre: 0.045 becomes 0.018.
    this.nucleusSkin.material.uniforms.centre.value = CLEAR_CENTRE * (1 - 0.6 * damage);
    this.nucleolusAtRest.swell(1 - 0.4 * damage);
    // Shares parts with the lines above without undoing them: it moves the DNA's group while
    // `dna.pose` moves the strands and rungs inside, and it shifts and never swells the nucleolus.
    this.breathing?.pose(time);
  }

  /** The nucleus in the world. */
  centre(out = new Vector3()): Vector3 {
    // three.js updates the parents' matrices on this call, so the result is right even straight
    // after `pose`.
    return this.nucleus.getWorldPosition(out);
  }

  /**
   * `living` and `motion` are absent, not false, when there is no breathing: spreading undefined
   * adds no keys.
   */
  state() {
    const { envelopeMaterial, detail, breathing } = this;
    return {
      name: this.name,
      color: hexColour(this.color),
      floating: !this.fallingControlled,
      organelles: this.organelles.length,
      dnaStrandRadius: STRAND_RADIUS * detail,
      vesicleRadius: VESICLE_RADIUS * detail,
      shellFrontSide: true,
      shellDepthWrite: envelopeMaterial.depthWrite,
      shellCentreOpacity: envelopeMaterial.uniforms.centre.value,
      breach: envelopeMaterial.uniforms.breach.value,
      ...(breathing && { living: true, motion: breathing.state() }),
    };
  }
}

export function createCellBody(parent: Object3D, options: CellBodyOptions = {}): CellBodyRig {
  return new CellBodyRig(parent, options);
}
