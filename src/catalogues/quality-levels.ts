import type { QualityLevel } from './ids';

export interface QualityPreset {
  name: string;
  description: string;
  /** Side of the square shadow map in px. */
  shadow: number;
  /** Ranges in m: objects at all, forest, detail boxes with fittings and track links, detailed houses. */
  cull: number;
  forest: number;
  modelRange: number;
  houseRange: number;
  /** Breadth of the finest detail boxes, as a share of their distance. A pixel of a phone is 0.0024, of a large screen 0.001. */
  finest: number;
}

/** Indexed by the quality level. */
export const QualityPresets: readonly [Readonly<QualityPreset>, Readonly<QualityPreset>, Readonly<QualityPreset>] = [
  {
    name: 'НИЗКАЯ',
    description: 'Меньше мелких деталей, травы и дальнего рельефа. Облегчённые тени. Подходит для слабого телефона.',
    shadow: 512,
    cull: 300,
    forest: 550,
    modelRange: 0,
    houseRange: 85,
    finest: 0.003,
  },
  {
    name: 'СРЕДНЯЯ',
    description: 'Детали рядом с танком, умеренная растительность и тени. Начни с этого уровня, если игра тормозит.',
    shadow: 1024,
    cull: 360,
    forest: 750,
    modelRange: 160,
    houseRange: 160,
    finest: 0.0018,
  },
  {
    name: 'ВЫСОКАЯ',
    description: 'Все мелкие детали, густая растительность и подробные тени. Максимальная нагрузка.',
    shadow: 2048,
    cull: 430,
    forest: 1000,
    modelRange: 320,
    houseRange: 320,
    finest: 0.0011,
  },
];

/** Reads a stored or chosen level; whatever is no level yields the fallback. */
export function qualityIndex(value: unknown, fallback: QualityLevel = 2): QualityLevel {
  const text = String(value ?? '').trim();
  const level = Number(text);
  return text !== '' && Number.isInteger(level) && level >= 0 && level < QualityPresets.length
    ? (level as QualityLevel)
    : fallback;
}
