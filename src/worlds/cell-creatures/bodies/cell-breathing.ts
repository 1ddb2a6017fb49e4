/*
 * Moves the parts of a living cell as a pure function of time, so that the same time gives the
 * same pose whatever was posed before. One asymmetric breath drives the envelope, its tint and the
 * studs, while slow sines with different rates and phases move the contents. Amplitudes of the
 * shifts scale with the cell's radius and are applied to rest poses taken in the constructor, so
 * the cell must be fully built and unposed by then. The cell's own group is only reported here,
 * never moved.
 */
import type { Object3D, Vector3 } from 'three';
import { smoothstep } from '../../../math/scalars';
import { type MeshOf, transformSnapshot } from '../meshes';
import { RestPose } from './rest-pose';
import type { CellShellMaterial } from './shell-material';

/** What moves in a living cell. */
interface LivingParts {
  readonly radius: number;
  readonly color: number;
  readonly bodyScale: Vector3;
  readonly group: Object3D;
  readonly envelope: MeshOf<CellShellMaterial>;
  readonly nucleus: Object3D;
  readonly nucleolus: Object3D;
  readonly dna: { readonly group: Object3D };
  readonly organelles: readonly Object3D[];
  readonly reticulum: readonly Object3D[];
  readonly studs: readonly Object3D[];
}

/** So many of the organelles, the first ones, are mitochondria. */
export const MITOCHONDRIA = 4;
/** Share of a breath; breathing out takes the longer rest. */
const INHALE = 0.36;

const { sin, cos } = Math;

/** The envelope breathes, and everything inside drifts at a pace of its own. */
export class CellBreathing {
  /** rad */
  private readonly offset: number;
  /** s */
  private readonly period: number;
  private readonly nucleus: RestPose;
  private readonly dna: RestPose;
  private readonly nucleolus: RestPose;
  private readonly organelles: RestPose[];
  private readonly reticulum: RestPose[];
  private readonly studs: RestPose[];
  /**
   * Time of the last `pose`; with `volumeFactor` it lets `state` describe the frame that is shown.
   */
  private time = 0;
  private volumeFactor = 1;

  constructor(
    private readonly cell: LivingParts,
    phase: number,
  ) {
    // The green byte of the colour, 0..1, sets cells of different colours out of step. For
    // 0x71cbe4 it is 203 / 255 ≈ 0.8.
    const green = ((cell.color >> 8) & 255) / 255;
    const atRest = (node: Object3D) => new RestPose(node);
    // With phase 0, radius 7.5 and that colour: 1.30 + 2.15 ≈ 3.45 rad, a little over half a
    // breath ahead.
    this.offset = phase + 0.173 * cell.radius + 2.7 * green;
    this.period = 4.8 + 0.011 * cell.radius;
    this.nucleus = atRest(cell.nucleus);
    this.dna = atRest(cell.dna.group);
    this.nucleolus = atRest(cell.nucleolus);
    this.organelles = cell.organelles.map(atRest);
    this.reticulum = cell.reticulum.map(atRest);
    this.studs = cell.studs.map(atRest);
  }

  pose(time: number): void {
    this.time = time;
    this.poseEnvelope(time, this.offset, this.cell.radius);
    this.poseNucleus(time, this.offset, this.cell.radius);
    this.poseOrganelles(time, this.offset, this.cell.radius);
  }

  /**
   * Before the first `pose` this reports time 0 and volume factor 1. Vesicles are listed twice:
   * among the organelles and by themselves.
   */
  state() {
    const { cell, time } = this;
    return {
      time,
      period: this.period,
      breath: this.breath(time),
      volumeFactor: this.volumeFactor,
      root: transformSnapshot(cell.group),
      shell: transformSnapshot(cell.envelope),
      nucleus: transformSnapshot(cell.nucleus),
      dna: transformSnapshot(cell.dna.group),
      organelles: cell.organelles.map(transformSnapshot),
      vesicles: cell.organelles.slice(MITOCHONDRIA).map(transformSnapshot),
      reticulum: cell.reticulum.map(transformSnapshot),
    };
  }

  /** −1 empty, 1 full. */
  private breath(time: number): number {
    // Counted in whole breaths, with the offset turned from rad into a share of one. Subtracting
    // the floor keeps `share` in 0..1 for negative times as well, which the delayed calls can
    // produce.
    const breaths = time / this.period + this.offset / (2 * Math.PI);
    const share = breaths - Math.floor(breaths);
    // Rises from −1 at share 0 through 0 at 0.18 to 1 at 0.36, then falls through 0 at 0.68 back
    // to −1 at 1. Both pieces meet at equal values, so the motion has no jump.
    if (share < INHALE) return 2 * smoothstep(share / INHALE) - 1;
    return 1 - 2 * smoothstep((share - INHALE) / (1 - INHALE));
  }

  private poseEnvelope(t: number, offset: number, radius: number): void {
    const { envelope, bodyScale, color } = this.cell;
    const breath = this.breath(t);
    const lateBreath = this.breath(t - 0.32);
    // Height follows width by 0.32 s, and depth goes the opposite way 0.2 s late, so the shell
    // changes shape and doesn't just grow. Leaving the delays aside, a full breath gives 1.034 ×
    // 1.024 × 0.982 ≈ 1.04 of the volume and an empty one about 0.96.
    const wide = 1 + 0.034 * breath;
    const high = 1 + 0.024 * lateBreath;
    const deep = 1 - 0.018 * this.breath(t - 0.2);
    this.volumeFactor = wide * high * deep;
    envelope.scale.set(wide, high, deep).multiply(bodyScale);
    envelope.position.set(0.005 * radius * sin(0.53 * t + offset), 0.007 * radius * lateBreath, 0);
    // The colour is set afresh each time; multiplying the last tint again would let it drift.
    envelope.material.uniforms.tint.value.setHex(color).multiplyScalar(1 + 0.035 * breath);
    for (const stud of this.studs) {
      // The rest position is already in metres, so it takes the breathing factors without
      // `bodyScale`. Adding the envelope's shift keeps the studs on the shell.
      stud.node.position.set(wide, high, deep).multiply(stud.position).add(envelope.position);
      stud.swell(1 + 0.025 * breath);
    }
  }

  private poseNucleus(t: number, offset: number, radius: number): void {
    this.nucleus.shift(
      0.018 * radius * sin(0.62 * t + offset - 0.6),
      0.025 * radius * sin(0.49 * t + offset - 1.1),
      0.02 * radius * cos(0.57 * t + offset - 0.9),
    );
    this.nucleus.turn(
      0.075 * sin(0.41 * t + offset),
      0.11 * sin(0.37 * t + offset - 0.7),
      0.055 * sin(0.45 * t + offset - 0.3),
    );
    // The DNA hangs in the nucleus group, so this comes on top of the nucleus's own drift, as does
    // the nucleolus's shift below.
    this.dna.shift(
      0.012 * radius * sin(0.68 * t + offset - 1.5),
      0.016 * radius * cos(0.52 * t + offset - 1.2),
      0.013 * radius * sin(0.44 * t + offset - 1.8),
    );
    this.dna.turn(
      0.085 * sin(0.56 * t + offset - 1.2),
      0.12 * sin(0.39 * t + offset - 0.8),
      0.065 * cos(0.47 * t + offset - 1.4),
    );
    this.nucleolus.shift(
      0.007 * radius * sin(0.8 * t + offset),
      0.009 * radius * sin(0.63 * t + offset + 0.8),
      0.008 * radius * cos(0.59 * t + offset),
    );
  }

  private poseOrganelles(t: number, offset: number, radius: number): void {
    for (let index = 0; index < this.organelles.length; index++) {
      const isVesicle = index >= MITOCHONDRIA;
      const phase = offset + 1.71 * index;
      // Each index has a pace of its own, so the parts never move as one block: mitochondria run
      // from 0.36 to 0.531 rad/s, vesicles from 0.48 upwards in steps of 0.037.
      const pace = t * (isVesicle ? 0.48 + 0.037 * (index - MITOCHONDRIA) : 0.36 + 0.057 * index);
      const sway = radius * (isVesicle ? 0.027 : 0.018);
      const organelle = this.organelles[index]!;
      organelle.shift(
        sway * sin(pace + phase),
        0.9 * sway * cos(0.83 * pace + phase + 0.8),
        1.15 * sway * sin(0.71 * pace + phase - 1.2),
      );
      organelle.turn(
        0.12 * sin(pace + 0.19 * t + phase),
        0.14 * cos(0.8 * pace + phase - 0.7),
        0.085 * sin(0.91 * pace + phase + 0.4),
      );
      organelle.swell(1 + 0.018 * sin(0.7 * pace + phase));
    }
    for (let index = 0; index < this.reticulum.length; index++) {
      const tube = this.reticulum[index]!;
      // The bare index serves as a phase in rad, which keeps neighbouring tubes out of step.
      tube.shift(
        0.008 * radius * sin(0.34 * t + offset + index),
        0.006 * radius * cos(0.43 * t + offset + 1.4 * index),
        0.009 * radius * sin(0.29 * t + offset + 0.7 * index),
      );
      tube.turn(0.035 * sin(0.38 * t + offset + 0.8 * index), 0.055 * sin(0.31 * t + offset + index), 0);
    }
  }
}
