import type { WorldProfile } from '../../../catalogues/maps';
import { tsarMountain } from '../../../catalogues/tsar-mountain';
import type { MapSurvey, WorldSite } from '../../contracts/flat-terrain';

type FrontierSiteId = 'spaceport' | 'crater' | 'bunker' | 'checkpoint' | 'checkpoint2' | `watch${number}`;

export interface FrontierSite extends WorldSite {
  id: FrontierSiteId;
  /** Width of the slope between the levelled ground and the land around, m. */
  feather: number;
}

interface FrontierMap extends Pick<MapSurvey, 'height' | 'railDistance' | 'reserve'> {
  profile: Readonly<WorldProfile>;
}

const LOWEST = 3; // m
const LOWEST_SITE = 4;
const CLEARANCE = 14;
/** Where a site that would lie in the water is tried next, m along z; never on the rails. */
const SHIFTS = [30, -30, 60, -60];

/** The sites round the mountain and along the border, in the order of their building; none without a frontier. */
export function planFrontierSites({ profile, height, railDistance, reserve }: FrontierMap): FrontierSite[] {
  return siteTable(profile).map((site) => {
    const { x, r } = site;
    let { z } = site;
    if (height(x, z) < LOWEST) {
      z += SHIFTS.find((shift) => height(x, z + shift) > LOWEST && railDistance(x, z + shift) > r) ?? 0;
    }
    reserve(x, z, r + CLEARANCE);
    return { ...site, z, y: Math.max(LOWEST_SITE, height(x, z)) };
  });
}

function siteTable(profile: Readonly<WorldProfile>): Omit<FrontierSite, 'y'>[] {
  const mountain = tsarMountain(profile);
  if (!mountain) return [];
  const { x, z } = mountain;
  const east = profile.width / 2;
  const south = profile.depth / 2;
  const watchtowers: [x: number, z: number][] = [
    [-east + 75, -260],
    [east - 75, -south + 75],
    [-east + 75, south - 75],
    [east - 75, 270],
    [-east + 75, 180],
    [east - 75, 180],
  ];
  return [
    {
      id: 'spaceport',
      name: 'ЦАРЬ-ГОРА / КОСМОДРОМ',
      hint: 'Генератор питает ПВО. Опоры и топливо держат запуск.',
      x,
      z: z + 155,
      r: 60,
      feather: 110,
    },
    {
      id: 'crater',
      name: 'СПЯЩИЙ КРАТЕР',
      hint: 'Пар над горой. Оранжевая подпорка удерживает осыпь.',
      x,
      z: z + 15,
      r: 10,
      feather: 12,
    },
    {
      id: 'bunker',
      name: 'БУНКЕР В СКЛОНЕ',
      hint: 'Пробей ворота. Внутри бетонная галерея и склады.',
      x: x - 115,
      z: z + 205,
      r: 31,
      feather: 24,
    },
    {
      id: 'checkpoint',
      name: 'ЗАПАДНЫЙ КПП',
      hint: 'Шлагбаум, будка и охрана дороги.',
      x: x - 190,
      z: z + 210,
      r: 15,
      feather: 20,
    },
    {
      id: 'checkpoint2',
      name: 'ЮЖНЫЙ КПП',
      hint: 'Бензовозу здесь всегда рады.',
      x: east - 135,
      z: south - 410,
      r: 15,
      feather: 20,
    },
    ...watchtowers.map(([towerX, towerZ], index) => ({
      id: `watch${index + 1}` as const,
      name: `ДОЗОР / ${index + 1}`,
      hint: 'Прожектор и наблюдательный пост. Стойки ломаются.',
      x: towerX,
      z: towerZ,
      r: 10,
      feather: 18,
    })),
  ];
}
