import { Vector3 } from 'three';
import type { CellMissionState, CellTarget } from '../../../engine/contracts/worlds/cell-layer';
import { toTriple } from '../../../math/vectors';
import type { Fold } from '../fold';
import type { EnemyDnaTarget } from '../foreign-cell/enemy-dna-target';
import type { MembraneTarget } from '../foreign-cell/membrane-target';
import { ENEMY_DNA, OWN_DNA, SEGMENT_HP } from '../progress';
import type { CellSite } from '../site';

interface MissionParts extends Pick<CellSite, 'ctx' | 'layout' | 'height' | 'progress'> {
  fold: Pick<Fold, 'leftFold'>;
  shellEntity: MembraneTarget;
  coreEntity: EnemyDnaTarget;
}

/** The way round the ridge, m: how far to the side, and where it passes behind and before it. */
const DETOUR = { x: 92, behind: -46, before: 14 };
/** Open membrane before the fold, m from its middle. */
const OUTSIDE_FOLD = { x: 20, z: -20 };
/** m above the tank's base, and above the ground, for a line of fire. */
const GUN_HEIGHT = 4;
const SIGHT_CLEARANCE = 0.35;
/** s: later than any time that is known. */
const LATE = 1000;

const eye = new Vector3();
const sample = new Vector3();

function targetEntry(id: string, kind: string, aim: Vector3, hp: number, maxHp: number) {
  const position = toTriple(aim);
  return { id, kind, position, aimPoint: position, hp, maxHp, hpMax: maxHp, alive: hp > 0 };
}

/** A driller that warns comes before all others; then the one that injects first. */
const urgency = ({ phase, timeToImpact }: CellTarget) => (phase === 'warning' ? 0 : LATE) + (timeToImpact ?? LATE);

/** The mission as plain data, for the mission panel and its marker. Nothing here changes the world. */
export class MissionReport {
  constructor(private readonly parts: MissionParts) {}

  get attemptId(): string {
    return `cell-${this.parts.layout.seed}`;
  }

  missionState() {
    const { ctx, layout, progress } = this.parts;
    const targets = this.targetState();
    return {
      seed: layout.seed,
      profile: ctx.world.id,
      attemptId: this.attemptId,
      ownDna: progress.ownDna,
      ownDnaMax: OWN_DNA,
      enemyDna: progress.enemyDna,
      enemyDnaMax: ENEMY_DNA,
      viruses: layout.pores.length,
      virusesRemaining: progress.virusesRemaining(),
      membraneRemaining: progress.membraneRemaining(),
      captured: progress.captured,
      completed: progress.completed,
      target: this.navigationGoal() ?? nextTarget(targets),
      targets,
    } satisfies CellMissionState;
  }

  /** The living enemies, the marks that stand, and always the enemy DNA. */
  targetState(): CellTarget[] {
    const { progress, shellEntity: shell, coreEntity: core } = this.parts;
    const enemies = progress.creatures
      .filter(({ alive }) => alive)
      .map((enemy) => {
        const intent = enemy.intent();
        return Object.assign(targetEntry(enemy.id, enemy.kind, enemy.aimPoint(), enemy.hp, enemy.spec.hp), intent, {
          intent,
        });
      });
    const marks = shell
      .intactSegments()
      .map((segment) => targetEntry(segment.id, 'membrane', shell.segmentPoint(segment), segment.hp, SEGMENT_HP));
    const dna = { ...targetEntry(core.id, core.kind, core.aimPoint(), core.hp, ENEMY_DNA), locked: core.locked };
    return [...enemies, ...marks, dna];
  }

  /** Where to go or look before any target: out of a hold, round the ridge, home. */
  navigationGoal(): CellTarget | null {
    const { ctx, layout, progress, fold, shellEntity, coreEntity } = this.parts;
    const { x, z } = ctx.player.pos;
    const side = x < -10 ? -1 : 1;
    const captor = progress.captor();
    if (captor) {
      const label = 'ЯДРО МАКРОФАГА · ВЫХОД ИЗ ЗАХВАТА';
      return { id: captor.id, kind: captor.kind, label, position: toTriple(captor.aimPoint()) };
    }
    if (progress.completed || progress.virusesRemaining() > 0) return null;
    if (progress.objectivesDone()) {
      if (z < -10 && Math.abs(x) < 70) return this.waypoint(side * DETOUR.x, DETOUR.behind);
      if (z < -25) return this.waypoint(side * DETOUR.x, DETOUR.before);
      if (!fold.leftFold) return this.outsideFold();
      return { id: layout.fold.id, kind: 'fold', label: 'НАЧАЛЬНАЯ СКЛАДКА', position: toTriple(layout.fold) };
    }
    if (this.hasInSight((shellEntity.alive ? shellEntity : coreEntity).aimPoint())) return null;
    if (z < -12 && Math.abs(x) < 60) return this.waypoint(side * DETOUR.x, DETOUR.behind);
    return this.waypoint(side * layout.firing.x, layout.firing.z);
  }

  /** Whoever was set down in the fold has not come home yet, and would wait in it for ever. */
  private outsideFold(): CellTarget {
    const { layout, height } = this.parts;
    const x = layout.fold.x + OUTSIDE_FOLD.x;
    const z = layout.fold.z + OUTSIDE_FOLD.z;
    return {
      id: 'fold-outside',
      kind: 'waypoint',
      label: 'ЗА КРАЙ СКЛАДКИ',
      hint: 'Складка узнаёт своих только снаружи. Выедь к метке, потом вернись и остановись.',
      position: [x, height(x, z), z],
    };
  }

  private waypoint(x: number, z: number): CellTarget {
    const { id, label } = this.parts.layout.firing;
    return { id, kind: 'waypoint', label, position: [x, this.parts.height(x, z), z] };
  }

  private hasInSight(aim: Vector3): boolean {
    const { ctx, height } = this.parts;
    eye.copy(ctx.player.pos).y += GUN_HEIGHT;
    const samples = Math.ceil(eye.distanceTo(aim));
    for (let index = 1; index < samples; index++) {
      sample.lerpVectors(eye, aim, index / samples);
      if (sample.y < height(sample.x, sample.z) + SIGHT_CLEARANCE) return false;
    }
    return true;
  }
}

/** The drillers come in the order of their ids, so of two equally urgent ones the first stays. */
function nextTarget(targets: readonly CellTarget[]): CellTarget | null {
  let driller: CellTarget | undefined;
  for (const target of targets) {
    if (target.kind === 'driller' && (!driller || urgency(target) < urgency(driller))) driller = target;
  }
  return driller ?? targets.find(({ kind, alive }) => alive && (kind === 'membrane' || kind === 'enemy-dna')) ?? null;
}
