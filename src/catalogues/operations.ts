/*
 * Holds the briefing texts and time limits of the operations, and the texts of the stages that the
 * descent runs through. The operations form an array because their order carries meaning, so an id
 * is found by scanning it, while the descent stages form a record and are reached directly by id.
 * A plain string passes as an operation id only when the array has an entry for it.
 */
import type { OperationId } from './ids';

export interface OperationEntry {
  id: OperationId;
  title: string;
  hint: string;
  /** s; 0 runs without a clock. */
  limit: number;
  /** Played in a further world, with goals of that world's own. */
  worldMission?: boolean;
}

/** In the order of the selector; the next operation is the one below. */
export const OperationTable: readonly Readonly<OperationEntry>[] = [
  {
    id: 'launch',
    title: 'КОСМОДРОМ ЗА ОГОРОДОМ',
    hint: 'Генератор, горючее или башня. Белая ракета не должна взлететь.',
    limit: 150,
  },
  {
    id: 'freight',
    title: 'ПОЕЗД С СЮРПРИЗОМ',
    hint: 'Красный груз — второй вагон. Бей локомотив, жёлтую сцепку или сам вагон.',
    limit: 90,
  },
  {
    id: 'fishing',
    title: 'РЫБАЛКА ОТМЕНЯЕТСЯ',
    hint: 'Разбей красный пусковой люк. Опоздал? Перехвати красную торпеду.',
    limit: 100,
  },
  {
    id: 'coop',
    title: 'КУРИНЫЙ ПЕРЕВОРОТ',
    hint: 'Разнеси курятник. Семь куриц и пёстрый петух должны разбежаться на свободе.',
    limit: 120,
  },
  {
    id: 'descent',
    title: 'МОРЕ БЫЛО КРЫШКОЙ',
    hint: 'Айсберг, подземный завод и рейс обратно. У моря есть нижний этаж.',
    limit: 0,
  },
  {
    id: 'cave-light',
    title: 'ПОКА СВЕТИТ',
    hint: 'Пробей лёд, спустись в пещеру и доберись до ремонтной штольни.',
    limit: 0,
    worldMission: true,
  },
  {
    id: 'cell-stranger',
    title: 'ЧУЖОЙ СПАСАТЕЛЬ',
    hint: 'Защити свою ДНК от вирусов. Пробей оболочку чужой клетки и вернись к складке.',
    limit: 0,
    worldMission: true,
  },
  {
    id: 'cell-orbit',
    title: 'КЛЕТКА-ПЛАНЕТА',
    hint: 'Леса, хребет и озёра на сфере диаметром 440 м. Сухая дорога огибает берега. Защити ДНК от вирусов и вырвись из макрофага. O — орбитальный прицел, C — обзор.',
    limit: 0,
    worldMission: true,
  },
];

/**
 * Compares the whole string, so an empty or differently cased id is refused. The array's type does
 * not force an entry for each OperationId: an id added to the union alone would compile and still
 * yield false here until the table gets its entry.
 */
export function isOperationId(id: string): id is OperationId {
  return OperationTable.some((entry) => entry.id === id);
}

/**
 * The ids are finer than the steps: sluice and quench share step 2, quake and boss share step 6. A
 * step number therefore can't be turned back into a stage.
 */
export type DescentStageId =
  'ice' | 'descend' | 'sluice' | 'quench' | 'foundry' | 'dock' | 'lift' | 'quake' | 'boss' | 'complete';

/** Step of seven, title, hint. */
export type DescentStage = readonly [step: number, title: string, hint: string];

/**
 * Steps count from 0, so ice stands at 0 of 7 and only complete reaches 7 of 7. The record type
 * makes the compiler demand a text for each stage id.
 */
export const DescentStageTable: Readonly<Record<DescentStageId, DescentStage>> = {
  ice: [0, 'МОРЕ БЫЛО КРЫШКОЙ', 'Разбей светлую сердцевину айсберга. Под льдом слышен завод.'],
  descend: [1, 'ВОДА УХОДИТ ВНИЗ', 'Подожди, пока откроется провал, и въезжай в воронку.'],
  sluice: [2, 'ДОРОГА ЧЕРЕЗ ЖАР', 'Сбей голубой рычаг шлюза. Вода остудит лаву и проложит проезд.'],
  quench: [
    2,
    'ВОДА ВСТРЕТИЛА ЛАВУ',
    'Затвор сбит. Дождись, пока вода остудит канал и новый базальт начнёт держать танк.',
  ],
  foundry: [3, 'ТРИ ПЕЧИ ДЕРЖАТ ДОК', 'Разбери печи-гнёзда. Магнит и паровой вентиль помогут устроить аварию.'],
  dock: [4, 'ПОГРУЗЧИК ЖДЁТ', 'Проезжай по остывшей лаве в док. Остановись под вертолётом и нажми E.'],
  lift: [5, 'КУРС — ДНЕВНОЙ СВЕТ', 'Стропы держат. На поверхности что-то гудит сильнее винтов.'],
  quake: [6, 'ГОРА ОТВЕТИЛА', 'Радиотелескоп теряет опоры. Отойди от жерла и следи за вершиной.'],
  boss: [6, 'СЕРДЦЕ ПОД БАЗАЛЬТОМ', 'Во время крика открывается сердце. Уходи из огненных меток.'],
  complete: [7, 'КОРВАНТ ВЫДЕРЖАЛ', 'Море осталось внизу. Завод замолчал. На поверхности остался вулкан.'],
};
