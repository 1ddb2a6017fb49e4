import { Quaternion, Vector3 } from 'three';
import type { DestructibleStructure } from '../../../engine/library';
import { UP } from '../../../math/axes';
import { eased } from '../../../math/scalars';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import { EAST } from '../rock/sheet-plan';
import type { CaveWorking } from '../working/cave-working';
import { buildMachine, type MachineKind } from './machine-models';
import type { MineSite } from './mine-site';

export type WorkingPhase = 'blocked' | 'digging' | 'settling' | 'open' | 'claimed';

/** A machine that was started digs so many times. */
export const DIGS = 8;
const DIG_INTERVAL = 0.7; // s
const DIG = { radius: 9, strength: 0.4, dustRadius: 4 } as const;
/** Farther from the player a machine stands still, m. */
const RANGE = 180;
const PARKED_ANGLE = -0.85; // rad
/** Where the excavator's arm has its bucket. */
const BUCKET = 3;
const SHOULDER = new Vector3(1, 5, 1);
const DOWN = UP.clone().negate();

const KINDS = {
  excavator: { started: 'ЭКСКАВАТОР ЗАРАБОТАЛ. ПОД КОВШОМ — НОВАЯ ВЫРАБОТКА.', tool: new Vector3(1, 0, 18) },
  drill: { started: 'БУРОВАЯ ЗАПУЩЕНА. КАМЕНЬ ПОДДАЁТСЯ.', tool: new Vector3(2.5, 0, 5) },
} as const;

const swing = new Quaternion();
const turn = new Quaternion();
const place = new Vector3();

/** An excavator or a drill rig: it idles until its blue switch is shot, then digs. */
export class MiningMachine {
  readonly structure: DestructibleStructure;
  readonly switchId: number;
  /** The moving parts at rest, in the structure's frame. */
  readonly arm: readonly { id: number; position: Vector3; quaternion: Quaternion }[];
  active = false;
  /** Seconds of animation, and since the last dig. */
  time = 0;
  pulse = 0;
  excavations = 0;
  poseAngle: number | undefined;
  /** What an excavator works at in place of digging craters. */
  miningJob: CaveWorking | undefined;

  constructor(
    private readonly site: MineSite,
    readonly kind: MachineKind,
    position: Point3,
    yaw: number,
    readonly index: number,
  ) {
    const { structure, switchId, arm } = buildMachine(site.structureContext, kind, position, yaw);
    this.structure = structure;
    this.switchId = switchId;
    this.arm = arm.map((id) => {
      const { m } = structure.parts.get(id)!;
      return { id, position: m.position.clone(), quaternion: m.quaternion.clone() };
    });
  }

  update(dt: number): void {
    const { structure, site } = this;
    if (!structure.alive) return;
    if (!this.active && !structure.parts.has(this.switchId)) {
      this.active = true;
      site.structureContext.message(KINDS[this.kind].started);
    }
    if (!areCloserThan(structure.pos, site.player.pos, RANGE)) return;
    this.time += dt;
    const target = this.targetAngle();
    this.poseAngle ??= target;
    this.poseAngle += (target - this.poseAngle) * eased(3, dt);
    this.pose(this.poseAngle);
    if (this.active) this.work(dt);
  }

  /** In the world; nothing once the bucket is gone. */
  bucketPosition(): Vector3 | undefined {
    const { structure } = this;
    const bucket = structure.alive ? structure.parts.get(this.arm[BUCKET]?.id ?? -1) : undefined;
    return bucket && structure.partCentre(bucket);
  }

  state() {
    const { kind, structure, active, excavations } = this;
    const panel = structure.parts.get(this.switchId);
    return {
      kind,
      position: structure.pos.toArray(),
      active,
      excavations,
      parts: structure.parts.size,
      switch: panel && structure.partCentre(panel).toArray(),
    };
  }

  private targetAngle(): number {
    const { active, time } = this;
    if (this.kind === 'drill') return time * (active ? 4 : 0.4);
    const phase = this.miningJob?.phase;
    if (phase === 'open' || phase === 'claimed') return PARKED_ANGLE;
    return (active ? 0.15 : 0.025) * Math.sin(0.7 * time);
  }

  private pose(angle: number): void {
    const swings = this.kind === 'excavator';
    swing.setFromAxisAngle(swings ? EAST : UP, angle);
    for (const { id, position, quaternion } of this.arm) {
      place.copy(position);
      if (swings) place.sub(SHOULDER).applyQuaternion(swing).add(SHOULDER);
      this.structure.movePart(id, place, turn.multiplyQuaternions(swing, quaternion));
    }
  }

  private work(dt: number): void {
    const job = this.miningJob;
    const isSweeping = job?.phase === 'settling';
    if (this.excavations >= DIGS && !isSweeping) return;
    this.pulse += dt;
    if (this.pulse <= DIG_INTERVAL) return;
    this.pulse = 0;
    this.excavations++;
    if (!job) this.dig();
    else if (isSweeping) job.sweepRubble();
    else job.strike();
  }

  private dig(): void {
    const { site } = this;
    const { position, quaternion } = this.structure.g;
    const point = KINDS[this.kind].tool.clone().applyQuaternion(quaternion).add(position);
    point.y = site.expanse.support(point.x, point.z, position.y + 6);
    site.crater(point, DIG.radius, DIG.strength);
    site.toolEffect(point, DIG.dustRadius, DOWN);
  }
}
