/** The four kinds of landmark, as plain plans: convex lumps round points (u, v) of their site. Lengths in m. */

import { Vector3 } from 'three';
import { listOf } from '../../../cell-creatures';

export interface HullPlan {
  readonly u: number;
  readonly v: number;
  /** In the frame that stands on the ground there. */
  readonly points: readonly Vector3[];
  /** Of that frame about its up, rad. */
  readonly yaw?: number;
  /** Which of the family's three. */
  readonly colour: number;
  readonly opacity?: number;
}

export interface PartPlan {
  readonly label: string;
  readonly hp: number;
  readonly hulls: readonly HullPlan[];
  /** What floats inside a clear one. */
  readonly organelle?: { readonly radius: number; readonly height: number; readonly color: number };
}

export interface BiostructureFamily {
  readonly regionKind: string;
  readonly kind: string;
  readonly name: string;
  readonly colours: readonly number[];
  /** Its first choice of footprint, along its region's forward. */
  readonly distance: number;
  /** The way through it. */
  readonly route: readonly (readonly [number, number])[];
  readonly clearance: Readonly<Record<string, number>> | null;
  /** GLSL, of the place `p` on a hull: 1 on its pale bands. */
  readonly bands: string;
  plan(): PartPlan[];
}

const HP = { plain: 124, strong: 186 };
const { PI, sin, cos } = Math;

function lobe(radiusX: number, height: number, radiusZ: number, bend: number, taperTop = false): Vector3[] {
  return listOf(60, (index) => {
    const rise = Math.floor(index / 10) / 5;
    const angle = (2 * PI * index) / 10 + 0.13 * rise;
    const girth = (0.68 + 0.32 * sin(PI * rise)) * (taperTop ? 1 - 0.94 * rise ** 3 : 1);
    const x = cos(angle) * radiusX * girth + bend * sin(PI * rise);
    return new Vector3(x, -0.6 + rise * height, sin(angle) * radiusZ * girth);
  });
}

function slab(width: number, height: number, depth: number, taper: number): Vector3[] {
  const level = (y: number, share: number) =>
    [-1, 1].flatMap((x) => [-1, 1].map((z) => new Vector3((x * width * share) / 2, y, (z * depth * share) / 2)));
  const ridge = [-1, 1].map((z) => new Vector3(0, height, 0.38 * z * depth * taper));
  return [...level(-0.65, 1), ...level(0.48 * height, 1.03), ...level(height - 0.9, taper), ...ridge];
}

/** A third of the half ellipse between the pillars' tops. */
function lintel(third: number): Vector3[] {
  return listOf(40, (index) => {
    const along = PI - ((third + Math.floor(index / 8) / 4) * PI) / 3;
    const round = (2 * PI * index) / 8;
    const outward = new Vector3(7 * cos(along), 16 * sin(along), 0).normalize();
    return new Vector3(16 * cos(along), 17.5 + 7 * sin(along), 3 * sin(round)).addScaledVector(
      outward,
      2.8 * cos(round),
    );
  });
}

function makeArch(): PartPlan[] {
  const pillar = (label: string, side: number, colour: number): PartPlan => ({
    label,
    hp: HP.plain,
    hulls: [
      { u: 16 * side + 0.65, v: -1.65, points: lobe(3.3, 21.4, 3.2, -1.1 * side), colour },
      { u: 16 * side - 0.65, v: 1.65, points: lobe(3.3, 20.8, 3.2, 1.3 * side), colour: 2 },
    ],
  });
  const hulls = listOf(3, (third) => ({ u: 0, v: 0, points: lintel(third), colour: third === 1 ? 2 : 1 }));
  return [
    pillar('Левый жгут ворот', -1, 0),
    pillar('Правый жгут ворот', 1, 1),
    { label: 'Сухожильная перемычка', hp: HP.strong, hulls },
  ];
}

function makeFolds(): PartPlan[] {
  const folds = [
    { label: 'Наружная складка', hp: HP.plain, height: 15 },
    { label: 'Складка цистерны', hp: HP.strong, height: 22 },
    { label: 'Высокий край Гольджи', hp: HP.plain, height: 17 },
  ];
  return folds.map(({ label, hp, height }, fold) => {
    const bend = 24 + 3 * fold;
    const hulls = [-0.56, 0.56].map((angle) => ({
      u: 10 + 11 * fold + bend * (1 - cos(angle)),
      v: bend * sin(angle),
      points: slab(2.8, height, 2 * bend * sin(0.56) + 0.35, 0.66),
      yaw: angle,
      colour: fold,
    }));
    return { label, hp, hulls };
  });
}

function makeWell(): PartPlan[] {
  return ['нефрит', 'перламутр', 'тень'].map((name, rib) => {
    const hulls = [-0.27, 0.27].map((aside) => {
      const angle = (2 * PI * rib) / 3 + aside;
      const points = slab(46 * sin(0.27) + 0.3, 10 + 2 * cos(3 * angle), 3.8, 1.16);
      return { u: 23 * cos(angle), v: 23 * sin(angle), points, yaw: PI / 2 - angle, colour: rib };
    });
    return { label: `Ребро поры · ${name}`, hp: HP.plain, hulls };
  });
}

function makeCourt(): PartPlan[] {
  const vesicles = [
    { label: 'Розовая везикула', u: -20, v: 0, x: 9, z: 11, height: 17, bend: 1.1, color: 0xc4d7b5 },
    { label: 'Янтарная везикула', u: 20, v: 2, x: 10, z: 12, height: 24, bend: -1.7, color: 0xe4c17d },
    { label: 'Пузырь отпочкования', u: 0, v: 27, x: 11, z: 10, height: 28, bend: 1.1, color: 0xc4d7b5 },
  ];
  return vesicles.map(({ label, u, v, x, z, height, bend, color }, colour) => ({
    label,
    hp: HP.plain,
    hulls: [{ u, v, points: lobe(x, height, z, bend, true), colour, opacity: 0.76 }],
    organelle: { radius: 0.4 * Math.min(x, z), height: 0.46 * height, color },
  }));
}

export const BIOSTRUCTURE_FAMILIES: readonly BiostructureFamily[] = [
  {
    regionKind: 'plexus',
    kind: 'bundle-arch',
    name: 'Жгутовые ворота',
    colours: [0x799f87, 0xa4b79b, 0xd4c6a0],
    distance: 80,
    route: [
      [0, -34],
      [0, 0],
      [0, 34],
    ],
    clearance: { width: 21.6, height: 17 },
    bands: 'pow(max(0.0, 0.5 + 0.5 * sin(4.0 * atan(p.z, p.x) + 0.7 * p.y)), 3.0)',
    plan: makeArch,
  },
  {
    regionKind: 'folds',
    kind: 'golgi-folds',
    name: 'Открытая цистерна',
    colours: [0xc0a175, 0xa18e78, 0xd5b797],
    distance: 110,
    route: [
      [-10, -38],
      [-10, 0],
      [-10, 38],
    ],
    clearance: null,
    bands: 'pow(max(0.0, 0.5 + 0.5 * cos(1.7 * p.y + 1.3 * sin(0.4 * p.x))), 5.0)',
    plan: makeFolds,
  },
  {
    regionKind: 'pores',
    kind: 'pore-well',
    name: 'Венчик порового колодца',
    colours: [0x678d91, 0x9aafb0, 0x8c9f8e],
    distance: 110,
    route: [
      [18, -34],
      [0, 0],
      [-34, 0],
    ],
    clearance: { gaps: 3, minimumGap: 17 },
    bands: 'pow(max(0.0, 0.5 + 0.5 * cos(2.7 * p.x + sin(0.32 * p.y))), 6.0)',
    plan: makeWell,
  },
  {
    regionKind: 'vesicle-berth',
    kind: 'vesicle-court',
    name: 'Двор отпочкования',
    colours: [0xb77b8b, 0xb89c6e, 0x7eaa9a],
    distance: 110,
    route: [
      [0, -32],
      [0, 0],
      [-16, 26],
      [-20, 40],
    ],
    clearance: { entryWidth: 21 },
    bands: 'pow(max(0.0, 0.5 + 0.5 * sin(0.7 * p.y + 1.4 * sin(0.55 * p.x))), 5.0)',
    plan: makeCourt,
  },
];
