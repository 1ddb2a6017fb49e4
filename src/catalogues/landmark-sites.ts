type LandmarkSiteId = 'hangar' | 'oil' | 'grove' | 'radar' | 'radio' | 'radio2';

export interface LandmarkSiteEntry {
  id: LandmarkSiteId;
  name: string;
  hint: string;
  /** Where it would like to be: shares of the map's half width and half depth. */
  x: number;
  z: number;
  /** m */
  r: number;
}

/** Landmarks of the wide map. The order fixes who chooses a place first. */
export const LANDMARK_SITES: readonly Readonly<LandmarkSiteEntry>[] = [
  {
    id: 'hangar',
    name: 'АНГАР / ТРИ ГОСТЯ',
    hint: 'Самолёт, вертолёт, НЛО. Всё разбирается.',
    x: -0.52,
    z: 0.36,
    r: 38,
  },
  { id: 'oil', name: 'НЕФТЕБАЗА', hint: 'Три бака, трубы и забор. После попадания отъезжай.', x: 0.55, z: 0.35, r: 41 },
  {
    id: 'grove',
    name: 'ТЁМНАЯ РОЩА',
    hint: 'Плотный лес. Стволы падают и освобождают проход.',
    x: -0.48,
    z: 0.67,
    r: 39,
  },
  {
    id: 'radar',
    name: 'ГОРНЫЙ РАДАР',
    hint: 'Подъезд по грунтовке. Выбей опоры под антенной.',
    x: 0.7,
    z: -0.73,
    r: 20,
  },
  {
    id: 'radio',
    name: 'ВЫШКА СВЯЗИ',
    hint: 'Четыре нижние опоры держат всю решётку.',
    x: -0.55,
    z: -0.3,
    r: 16,
  },
  { id: 'radio2', name: 'ЮЖНАЯ ВЫШКА', hint: 'Отключается вместе с инфраструктурой.', x: 0.22, z: 0.7, r: 16 },
];

/** The levelled ground of a road that crosses the railway, m from its middle: along the road, across it, and the slope beyond. */
export const CROSSING_PAD = { length: 28, width: 6, feather: 12 } as const;
