/*
 * Describes how a round looks, in two independent tables: one gives the painting by the chosen
 * skin, the other gives body size and motion in flight by ammunition type. Neither refers to the
 * other, so any of the 6 skins can be combined with any of the 13 shapes. Both are plain data
 * keyed by closed sets of ids, and a new id does not compile until it has an entry.
 */
import type { AmmoId, RoundSkinId } from './ids';

export interface RoundSkinEntry {
  name: string;
  note: string;
  /** Painted twice along the body. */
  title: string;
  /**
   * Like the two colours below, a CSS hex string, not a number as in the enemy tiers' colours.
   */
  base: string;
  /** Text, ornaments and face. */
  ink: string;
  /** Bands, fins and the glowing nozzle. */
  accent: string;
  /** Drawn on the nose; a toothed face where it is missing. */
  face?: 'cat' | 'shark' | 'oni';
}

/**
 * The face can't be derived from the id: graffiti wears the cat face too, while factory and
 * porcelain leave it out. There is no fallback for an unknown id here, so a stored string has to
 * be checked before it is used as a key.
 */
export const RoundSkinTable: Readonly<Record<RoundSkinId, Readonly<RoundSkinEntry>>> = {
  factory: {
    name: 'Письмо счастья',
    note: 'Матовый металл, трафарет и горячая медь.',
    title: 'ПРИВЕТ.',
    base: '#d4d1ba',
    ink: '#263438',
    accent: '#e75f37',
  },
  porcelain: {
    name: 'Гжель',
    note: 'Синяя роспись на белом корпусе. Очень хрупкая дипломатия.',
    title: 'С ЛЮБОВЬЮ',
    base: '#edf1e9',
    ink: '#214b9d',
    accent: '#4485d7',
  },
  graffiti: {
    name: 'Ночной рейс',
    note: 'Кислотные штрихи, розовые крылья и светящийся хвост.',
    title: 'НЕ СПИ',
    base: '#222b38',
    ink: '#e9f69d',
    accent: '#ee68ac',
    face: 'cat',
  },
  shark: {
    name: 'Акулий привет',
    note: 'Акулья пасть на носу, жабры и белая полоса.',
    title: 'КУСЬ!',
    base: '#69adb8',
    ink: '#112e40',
    accent: '#ef644e',
    face: 'shark',
  },
  cat: {
    name: 'Котопочта',
    note: 'Кошачья морда, усы и лапки. Получатель не выбран.',
    title: 'МЯУ, ЛОВИ',
    base: '#ebbf7b',
    ink: '#473132',
    accent: '#e379a2',
    face: 'cat',
  },
  oni: {
    name: 'Демон доставки',
    note: 'Золотые клыки, сердитые глаза и угловатый орнамент.',
    title: 'ЗА ТОБОЙ',
    base: '#b84145',
    ink: '#f5dc9a',
    accent: '#332943',
    face: 'oni',
  },
};

export interface RoundShape {
  /** m */
  length: number;
  /**
   * Half the thickness, in m: the ap body is 2.45 long and 2 × 0.31 = 0.62 thick, about four times
   * as long as it is wide.
   */
  radius: number;
  /** rad/s in flight */
  spin: number;
  /** The radius in m of the circle that the rolling body describes. */
  wobble: number;
  /**
   * Text for the player. Figures in it, such as the 8 m of the cluster or the 14 s of the
   * incendiary, are only words here; editing them changes no behaviour, so they must be kept in
   * step with the rules they describe.
   */
  note: string;
}

/**
 * A full turn takes 2π / spin seconds: about 0.79 s for ap at 8 rad/s, about 0.35 s for buck at
 * 18. A wobble of 0, as for the pear, keeps the body on its line of flight while it still spins.
 */
export const RoundShapeTable: Readonly<Record<AmmoId, Readonly<RoundShape>>> = {
  ap: {
    length: 2.45,
    radius: 0.31,
    spin: 8,
    wobble: 0.025,
    note: 'Остроконечный корпус · медный поясок · четыре стабилизатора',
  },
  dart: {
    length: 2.85,
    radius: 0.15,
    spin: 14,
    wobble: 0.015,
    note: 'Длинная игла · шестилучевое оперение · керамический наконечник',
  },
  lob: {
    length: 1.95,
    radius: 0.46,
    spin: 4.5,
    wobble: 0.05,
    note: 'Толстая капсула · лепестки хвоста · рельефные обручи',
  },
  buck: { length: 0.84, radius: 0.14, spin: 18, wobble: 0.018, note: 'Семь миниатюрных дротиков с винтовым оперением' },
  he: {
    length: 3.6,
    radius: 0.4,
    spin: 2.2,
    wobble: 0.045,
    note: 'Крылатый фугас · воздухозаборник · сопло · стреловидные крылья',
  },
  rocket: {
    length: 3.1,
    radius: 0.32,
    spin: 3,
    wobble: 0.035,
    note: 'Быстрая акула · спинной плавник · раздвоенный хвост',
  },
  petal: {
    length: 2.5,
    radius: 0.5,
    spin: 2,
    wobble: 0.06,
    note: 'Медленная медуза · округлый нос · шесть изогнутых лепестков',
  },
  cluster: {
    length: 2.7,
    radius: 0.53,
    spin: 2.8,
    wobble: 0.045,
    note: 'Семизарядный барабан · раскрывается на снижении, в 8 м над землёй или при ударе',
  },
  clusterlet: {
    length: 0.9,
    radius: 0.16,
    spin: 11,
    wobble: 0.012,
    note: 'Один из семи бубенчиков · маленький корпус с отдельной мордой',
  },
  pear: {
    length: 1.85,
    radius: 0.64,
    spin: 3,
    wobble: 0,
    note: '320 кг · тяжёлая груша с горлышком и листком · мощный взрыв при первом ударе',
  },
  needle: {
    length: 3.4,
    radius: 0.13,
    spin: 16,
    wobble: 0.008,
    note: 'Вольфрамовая игла · до трёх пробитых деталей · каждый следующий удар слабее',
  },
  breach: {
    length: 2.2,
    radius: 0.43,
    spin: 2,
    wobble: 0.015,
    note: 'Плоская головка · заряд закрепляется в точке попадания · взрыв через 0,65 с',
  },
  incendiary: {
    length: 2.1,
    radius: 0.32,
    spin: 5,
    wobble: 0.025,
    note: 'Медная капсула · очаг огня на 14 с · поджигает топливо',
  },
};
