import type { TankClassId } from './ids';

export interface TankClass {
  name: string;
  role: string;
  note: string;
  hp: number;
  /** kg */
  mass: number;
  /** m/s */
  speed: number;
  /** Factors on every reload time, round damage, turn rate and aim spread. */
  reload: number;
  damage: number;
  turn: number;
  spread: number;
  /** Factors on the size of chassis and model, and on the procedural turret. */
  width: number;
  length: number;
  turret: number;
}

export const TankClassTable: Readonly<Record<TankClassId, Readonly<TankClass>>> = {
  scout: {
    name: 'Шустрик',
    role: 'Лёгкий',
    note: 'Быстрый обход и короткая перезарядка. Тонкая броня, лёгкий удар.',
    hp: 70,
    mass: 3400,
    speed: 20,
    reload: 0.8,
    damage: 0.65,
    turn: 1,
    spread: 1.15,
    width: 0.88,
    length: 0.94,
    turret: 0.8,
  },
  worker: {
    name: 'Работяга',
    role: 'Универсальный',
    note: 'Средние броня, скорость и удар. Без крайностей в управлении.',
    hp: 100,
    mass: 5500,
    speed: 15.5,
    reload: 1,
    damage: 1,
    turn: 1,
    spread: 1,
    width: 1,
    length: 1,
    turret: 1,
  },
  bunker: {
    name: 'Бронесарай',
    role: 'Тяжёлый',
    note: 'Толстая броня и тяжёлый точный удар. Медленно едет, поворачивает и заряжает.',
    hp: 190,
    mass: 9000,
    speed: 8,
    reload: 1.6,
    damage: 1.8,
    turn: 0.7,
    spread: 0.85,
    width: 1.12,
    length: 1.08,
    turret: 1.2,
  },
};
