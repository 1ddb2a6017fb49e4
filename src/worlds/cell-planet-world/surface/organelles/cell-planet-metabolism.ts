import { Group, type Object3D, type Vector3 } from 'three';
import { isPositive } from '../../../../math/scalars';
import type { BarePlanet } from '../bare-planet';

export const METABOLISM_REFUSALS = {
  inactive: 'МИР НЕАКТИВЕН',
  paused: 'ПАУЗА',
  dead: 'ТАНК РАЗРУШЕН',
  far: 'ПОДЪЕДЬ К РЕЦЕПТОРУ',
  speed: 'ОСТАНОВИСЬ У РЕЦЕПТОРА',
  energy: 'НЕ ХВАТАЕТ ЭНЕРГИИ',
  cooldown: 'РЕЦЕПТОР ВОССТАНАВЛИВАЕТСЯ',
  wave: 'РЯДОМ НЕТ АКТИВНЫХ ВРАГОВ',
  healthy: 'РЕМОНТ НЕ НУЖЕН',
  empty: 'ЗАПАС ИСЧЕРПАН',
  locked: 'ЗАЧИСТИ ОРГАНЕЛЛУ И ОТКРОЙ ВСЕ ВОРОТА',
  full: 'ЭНЕРГИЯ ПОЛНА',
  action: 'НЕИЗВЕСТНОЕ ДЕЙСТВИЕ',
} as const;

export interface MetabolismReceptor {
  readonly id: string;
  readonly position: Vector3;
  readonly group: Object3D;
  destroyed: boolean;
  /** ATP */
  reserve: number;
}

/** What an action at a receptor has come to. Hull in points, DNA in per cent, the amount in ATP. */
export type MetabolismOutcome =
  | { ok: true; action: 'suppress' }
  | { ok: true; action: 'repair'; hp: number; dna: number; modules: boolean }
  | { ok: true; action: 'harvest'; amount: number }
  | { ok: false; action?: string; reason: string; message?: string; receptorId: string | null; energy: number };

/** s */
const LONGEST_STEP = 0.25;

/** The planet's store of ATP. Its receptors stand at organelles, so on a planet without any, all are too far away. */
export class CellPlanetMetabolism {
  readonly root = new Group();
  readonly receptors: readonly MetabolismReceptor[] = [];
  readonly capacity = 6;
  /** The activity sites spend it and fill it, within the capacity. */
  energy = 2;
  time = 0;

  constructor(private readonly world: BarePlanet) {
    this.root.name = 'cell-planet-metabolism';
    world.scene.add(this.root);
  }

  update(dt: number): void {
    if (this.world.clock.isRunning && isPositive(dt)) this.time += Math.min(LONGEST_STEP, dt);
  }

  nearby(): null {
    return null;
  }

  interact(action?: string): MetabolismOutcome {
    const reason = 'far';
    return { ok: false, action, reason, message: METABOLISM_REFUSALS[reason], receptorId: null, energy: this.energy };
  }

  state() {
    const { energy, capacity, time } = this;
    const actions = { suppress: 0, repair: 0, harvest: 0 };
    return { energy, capacity, time, receptors: [], nearby: this.nearby(), actions, events: [] };
  }

  dispose(): void {
    this.root.removeFromParent();
  }
}
