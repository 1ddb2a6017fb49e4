/*
 * Defines the skins of tanks in two tables, paints that only colour and patterns that also carry
 * factors, and merges them into one for lookup by any skin id. The two id sets don't overlap, so
 * the merge overwrites nothing. The player's tank reads the merged table and tells the kinds apart
 * by the cosmetic flag, whereas enemies read the pattern table directly. The factors stand here
 * unclamped; limits are applied where a tank or an enemy is built from them.
 */
import type { PaintId, PatternId, SkinId } from './ids';

/**
 * Reaches an enemy through the pattern entry attached to its tier. The player's traits leave it
 * out, together with range.
 */
type EnemyTactic = 'flank' | 'sniper' | 'ambush' | 'guard' | 'rush' | 'hunter';

/** A paint that changes only the look. */
interface PaintEntry {
  name: string;
  note: string;
  /** Paint, accent, dark fittings. */
  colors: readonly [string, string, string];
  /**
   * Tells the two kinds of skin apart: when it is truthy, tankSpec sets every factor to 1 without
   * looking for any on the entry.
   */
  cosmetic: true;
  /** The number on the turret. */
  mark: string;
}

/** An animal pattern: factors on the tank that wears it, and the way an enemy in it fights. */
export interface PatternEntry {
  /**
   * Also becomes the front part of an enemy's display name, as in «Зебра · ЛЁГКИЙ».
   */
  name: string;
  note: string;
  /** Base coat, marks, second marks. */
  colors: readonly [string, string, string];
  /**
   * Declared though it is never set, so that cosmetic can be read on the union of both kinds and a
   * falsy value narrows the entry to a pattern.
   */
  cosmetic?: undefined;
  /**
   * Clamped to 0.72–1.25 for the player only. The turtle's 0.58 gives the worker 15.5 × 0.72 =
   * 11.16 m/s, but slows the medium enemy to 11.5 × 0.58 = 6.67 m/s.
   */
  speed: number;
  /**
   * The player gets 0.75–1.2 of it, so the parrot's 1.6 counts as 1.2.
   */
  turn: number;
  /**
   * Above 1 aims worse. The player's limits are 0.6–1.5, which cut both the giraffe's 0.55 and the
   * parrot's 1.8.
   */
  spread: number;
  /** On the distance that an enemy keeps. */
  range: number;
  /**
   * Multiplies a time, so below 1 fires faster. On an enemy it scales both ends of the reload
   * range: a parrot on the light tier turns 1.6–2.6 s into about 1.15–1.87 s.
   */
  reload: number;
  /**
   * The product is rounded to whole points: a turtle on the heavy enemy gives 205 × 1.35 = 276.75,
   * so 277. For the player the factor is held to 0.8–1.25.
   */
  hp: number;
  tactic: EnemyTactic;
  /** Above 1 copes better with mud. */
  mud: number;
  /** On the damage taken from fires. */
  fire?: number;
}

/**
 * Fields such as tactic or range can be read only after a check of cosmetic, since paints don't
 * have them.
 */
export type SkinEntry = PaintEntry | PatternEntry;

/**
 * Not exported, so other modules reach paints through SkinTable. The army entry also stands in for
 * an unknown skin id on the player's tank.
 */
const PaintTable: Readonly<Record<PaintId, Readonly<PaintEntry>>> = {
  army: {
    name: 'Олива',
    note: 'Оливковые плиты, светлые номера и тёмная ходовая.',
    colors: ['#637153', '#b9b999', '#303b32'],
    cosmetic: true,
    mark: '07',
  },
  graphite: {
    name: 'Графит',
    note: 'Графитовый корпус. Тонкая янтарная полоса и номер 13.',
    colors: ['#3d4b53', '#e7ad54', '#252c32'],
    cosmetic: true,
    mark: '13',
  },
  desert: {
    name: 'Песчаник',
    note: 'Песочные плиты с белой маркировкой и тёмными стыками.',
    colors: ['#bfaa82', '#eee6ce', '#5c5949'],
    cosmetic: true,
    mark: '24',
  },
  arctic: {
    name: 'Лёд',
    note: 'Молочный корпус, холодная синяя полоса и серые траки.',
    colors: ['#dce3df', '#4d7e94', '#59656b'],
    cosmetic: true,
    mark: '04',
  },
  rescue: {
    name: 'Спасатель',
    note: 'Оранжевая техника с белой полосой. Спасает от скуки.',
    colors: ['#cd653d', '#eae5d4', '#343c3e'],
    cosmetic: true,
    mark: '112',
  },
  racing: {
    name: 'Красный номер',
    note: 'Красные плиты, кремовая полоса и стартовый номер 08.',
    colors: ['#ad4141', '#efdfb9', '#38393c'],
    cosmetic: true,
    mark: '08',
  },
  navy: {
    name: 'Морская почта',
    note: 'Глубокий синий, тёплая белая маркировка и номер 31.',
    colors: ['#3b6275', '#e4dbbd', '#283c47'],
    cosmetic: true,
    mark: '31',
  },
};

/**
 * Kept apart from the paints so that enemies draw only on patterns; the order of the keys is also
 * the order of enemySkinIds. Zebra stands in for an unknown id on an enemy. Range has a ceiling
 * there: a giraffe on the heavy tier would keep 135 × 1.5 = 202.5 m and is cut to 180. Mud and
 * fire reach the player unclamped, and a missing fire counts as 1.
 */
export const PatternTable: Readonly<Record<PatternId, Readonly<PatternEntry>>> = {
  zebra: {
    name: 'Зебра',
    note: 'Быстрый обход с фланга. Стреляет торопливо.',
    colors: ['#eee8d9', '#202827', '#eee8d9'],
    speed: 1.35,
    turn: 1.3,
    spread: 1.35,
    range: 0.9,
    reload: 1,
    hp: 1,
    tactic: 'flank',
    mud: 1,
  },
  giraffe: {
    name: 'Жираф',
    note: 'Дальняя засада. Медленный и меткий.',
    colors: ['#eac378', '#7b4a26', '#eac378'],
    speed: 0.75,
    turn: 0.85,
    spread: 0.55,
    range: 1.5,
    reload: 1.2,
    hp: 1,
    tactic: 'sniper',
    mud: 1,
  },
  leopard: {
    name: 'Леопард',
    note: 'Рывок к укрытию, потом точный выстрел.',
    colors: ['#dfad56', '#26211c', '#785530'],
    speed: 1.5,
    turn: 1.3,
    spread: 0.85,
    range: 0.85,
    reload: 0.95,
    hp: 0.95,
    tactic: 'ambush',
    mud: 1,
  },
  turtle: {
    name: 'Черепаха',
    note: 'Бронированный упрямец. Лучше переносит грязь.',
    colors: ['#7c9d57', '#304d36', '#bdd18a'],
    speed: 0.58,
    turn: 0.72,
    spread: 0.85,
    range: 0.85,
    reload: 1.25,
    hp: 1.35,
    tactic: 'guard',
    mud: 1.9,
  },
  parrot: {
    name: 'Попугай',
    note: 'Несётся зигзагом. Много огня, мало точности.',
    colors: ['#ce493a', '#edd052', '#367b94'],
    speed: 1.2,
    turn: 1.6,
    spread: 1.8,
    range: 0.55,
    reload: 0.72,
    hp: 0.9,
    tactic: 'rush',
    mud: 0.9,
  },
  tiger: {
    name: 'Тигр',
    note: 'Преследует и бережёт каждый выстрел.',
    colors: ['#e59b43', '#28252b', '#e8d8a8'],
    speed: 1.05,
    turn: 1.1,
    spread: 0.75,
    range: 1,
    reload: 1.05,
    hp: 1.1,
    tactic: 'hunter',
    mud: 1.15,
  },
  panda: {
    name: 'Панда',
    note: 'Держит позицию и встречает прицельно.',
    colors: ['#e9e6d8', '#293135', '#e9e6d8'],
    speed: 0.8,
    turn: 0.9,
    spread: 0.7,
    range: 1.2,
    reload: 1.1,
    hp: 1.15,
    tactic: 'guard',
    mud: 1.1,
  },
  bee: {
    name: 'Шмель',
    note: 'Кружит у борта. Жалит часто и неточно.',
    colors: ['#ebc34a', '#303032', '#ebc34a'],
    speed: 1.35,
    turn: 1.5,
    spread: 1.4,
    range: 0.65,
    reload: 0.8,
    hp: 0.85,
    tactic: 'flank',
    mud: 0.85,
  },
  orca: {
    name: 'Косатка',
    note: 'Быстрый заход сбоку, тяжёлый прицельный укус.',
    colors: ['#172e3e', '#f0f0dd', '#508c9e'],
    speed: 1.2,
    turn: 1.15,
    spread: 0.85,
    range: 1.05,
    reload: 1.12,
    hp: 1.05,
    tactic: 'flank',
    mud: 1.15,
  },
  salamander: {
    name: 'Саламандра',
    note: 'Частый огонь, тонкая броня. Урон от пожаров меньше на 40%.',
    colors: ['#232d2e', '#f6b533', '#d7652c'],
    speed: 1.05,
    turn: 1.1,
    spread: 1.1,
    range: 0.9,
    reload: 0.82,
    hp: 0.88,
    tactic: 'hunter',
    mud: 1,
    fire: 0.6,
  },
  chameleon: {
    name: 'Хамелеон',
    note: 'Спокойный точный выстрел. Легче выбирается из грязи.',
    colors: ['#489a79', '#d5eb67', '#745692'],
    speed: 0.85,
    turn: 1,
    spread: 0.65,
    range: 1.3,
    reload: 1.15,
    hp: 1,
    tactic: 'sniper',
    mud: 1.75,
  },
  flamingo: {
    name: 'Фламинго',
    note: 'Лёгкий розовый налётчик. Очень быстро, не очень метко.',
    colors: ['#ef9fa7', '#252f3b', '#f0e8db'],
    speed: 1.4,
    turn: 1.35,
    spread: 1.5,
    range: 0.75,
    reload: 0.9,
    hp: 0.82,
    tactic: 'rush',
    mud: 0.9,
  },
};

/** Paints first, patterns after them: the order of the garage. */
export const SkinTable: Readonly<Record<SkinId, Readonly<SkinEntry>>> = { ...PaintTable, ...PatternTable };
