import type { AmmoId } from './ids';

export interface AmmoType {
  name: string;
  /** The label on the HUD's ammunition button. */
  short: string;
  /** Factor on the muzzle speed. */
  speed: number;
  damage: number;
  /** Blast radius in m. */
  radius: number;
  /** s */
  reload: number;
  size: number;
  color: number;
  /** Factor on the crater's depth; 0 leaves the ground alone. */
  crater: number;
  /** Rounds spawned by one shot. */
  pellets: number;
  /** The largest random offset on each component of the direction of every pellet after the first. */
  spread: number;
  /** Opens into seven charges in flight. */
  cluster?: boolean;
  /** Spawned by other rounds only. */
  internal?: boolean;
  /** Flies as a rigid body of `mass` kg. */
  kinetic?: boolean;
  explosive?: boolean;
  mass?: number;
  /** How many parts it pierces. */
  penetration?: number;
  /** Seconds between the hit and the explosion. */
  fuse?: number;
  /** Seconds of fire at the point of impact. */
  burn?: number;
}

export const AmmoTable: Readonly<Record<AmmoId, Readonly<AmmoType>>> = {
  ap: {
    name: 'Бронебойный',
    short: 'ББ',
    speed: 1,
    damage: 62,
    radius: 15,
    reload: 1.15,
    size: 0.42,
    color: 0xffed99,
    crater: 1,
    pellets: 1,
    spread: 0,
  },
  dart: {
    name: 'Подкалиберный',
    short: 'СТРЕЛА',
    speed: 1.75,
    damage: 90,
    radius: 4,
    reload: 2.1,
    size: 0.23,
    color: 0x9cffff,
    crater: 0.18,
    pellets: 1,
    spread: 0,
  },
  lob: {
    name: 'Навесной',
    short: 'НАВЕС',
    speed: 0.65,
    damage: 110,
    radius: 22,
    reload: 3.6,
    size: 0.55,
    color: 0xff7951,
    crater: 1.35,
    pellets: 1,
    spread: 0,
  },
  buck: {
    name: 'Картечь',
    short: 'ДРОБЬ',
    speed: 1.1,
    damage: 14,
    radius: 3,
    reload: 2.4,
    size: 0.2,
    color: 0xffffff,
    crater: 0,
    pellets: 7,
    spread: 0.055,
  },
  he: {
    name: 'Фугас',
    short: 'ФУГАС',
    speed: 1,
    damage: 220,
    radius: 34,
    reload: 9,
    size: 0.62,
    color: 0xffb057,
    crater: 1.6,
    pellets: 1,
    spread: 0,
  },
  rocket: {
    name: 'Акула',
    short: 'АКУЛА',
    speed: 1.4,
    damage: 78,
    radius: 9,
    reload: 2.4,
    size: 0.38,
    color: 0x75e7ec,
    crater: 0.55,
    pellets: 1,
    spread: 0,
  },
  petal: {
    name: 'Медуза',
    short: 'МЕДУЗА',
    speed: 0.7,
    damage: 108,
    radius: 20,
    reload: 4.8,
    size: 0.5,
    color: 0xec88df,
    crater: 1,
    pellets: 1,
    spread: 0,
  },
  cluster: {
    name: 'Кассета · 7 зарядов',
    short: 'КАССЕТА',
    speed: 0.8,
    damage: 0,
    radius: 0,
    reload: 6.8,
    size: 0.58,
    color: 0xffd376,
    crater: 0,
    pellets: 1,
    spread: 0,
    cluster: true,
  },
  clusterlet: {
    name: 'Бубенчик',
    short: 'КАПСУЛА',
    speed: 0.8,
    damage: 32,
    radius: 5.5,
    reload: 6.8,
    size: 0.16,
    color: 0xffd376,
    crater: 0.3,
    pellets: 1,
    spread: 0,
    internal: true,
  },
  pear: {
    name: 'Взрывная груша',
    short: 'ГРУША',
    speed: 0.55,
    damage: 180,
    radius: 24,
    reload: 4.2,
    size: 0.64,
    color: 0xc6dc71,
    crater: 1.2,
    pellets: 1,
    spread: 0,
    kinetic: true,
    explosive: true,
    mass: 320,
  },
  needle: {
    name: 'Прошивка · сквозное пробитие',
    short: 'ПРОШИВКА',
    speed: 1.9,
    damage: 115,
    radius: 1.8,
    reload: 3.2,
    size: 0.2,
    color: 0x97f3ff,
    crater: 0,
    pellets: 1,
    spread: 0,
    penetration: 3,
  },
  breach: {
    name: 'Отложенный фугас',
    short: 'ЗАДЕРЖКА',
    speed: 0.85,
    damage: 145,
    radius: 17,
    reload: 4.5,
    size: 0.48,
    color: 0xffc875,
    crater: 0.8,
    pellets: 1,
    spread: 0,
    fuse: 0.65,
  },
  incendiary: {
    name: 'Саламандра · зажигательный',
    short: 'ОГОНЬ',
    speed: 1.15,
    damage: 36,
    radius: 9,
    reload: 3.8,
    size: 0.35,
    color: 0xff633c,
    crater: 0,
    pellets: 1,
    spread: 0,
    burn: 14,
  },
};

/** The ammunition that a player can select, in cycling order; the heavy shot has a control of its own. */
export const ammoCycle: readonly AmmoId[] = [
  'ap',
  'dart',
  'lob',
  'buck',
  'rocket',
  'petal',
  'cluster',
  'pear',
  'needle',
  'breach',
  'incendiary',
];
