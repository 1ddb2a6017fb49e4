import { Vector3 } from 'three';
import { DestructibleStructure, PartTrim } from '../../../engine/library';
import { SIDES } from '../../../models/details/detail-colours';
import { SPIRAL } from '../layout/spiral';
import { type CaveBridge, routeHeading } from '../rock/cavern-plan';
import type { CaveRoom } from '../rock/room-plan';
import { hangSign } from '../view/hung-sign';
import { paintSign } from '../view/signs';
import { type CaveLamp, MineColours, type MineSite } from './mine-site';

const { soot, iron, steel, cream } = MineColours;

/** In route points. */
const MARKER_STRIDE = 4;
const SIGN_STRIDE = 16;
/** Corners of one of a sign's two faces, as they are indexed. */
const SIGN_FACE = 6;
/** Of the lattice under a bridge, m. */
const TRUSS_DEPTH = 6;
const TRUSS_BAYS = 36;

/** Two steel ribs under a bridge, and a few posts on it. */
export function buildBridgeRibs({ structureContext }: MineSite, { from, to }: CaveBridge): void {
  const span = new Vector3(...to).sub(new Vector3(...from));
  const middle = new Vector3(...from).addScaledVector(span, 0.5);
  const ribs = new DestructibleStructure(structureContext, {
    ...middle,
    kind: 'cave-bridge',
    name: 'РЁБРА МОСТА ОБРУШЕНЫ',
    reward: 120,
  });
  const at = (share: number, up: number, z: number) =>
    [span.x * (share - 0.5), span.y * (share - 0.5) + up, z] as const;
  for (const side of SIDES) {
    const z = 11 * side;
    const rib = new PartTrim(ribs, ribs.beam(0x7a7564, at(0, -3, z), at(1, -3, z), 1.2, { hp: 240, tag: 'beam' }));
    const foot = -3 - TRUSS_DEPTH;
    rib.strut(0x7a7564, at(1.5 / TRUSS_BAYS, foot, z), at(1 - 1.5 / TRUSS_BAYS, foot, z), 0.9);
    for (let bay = 1; bay < TRUSS_BAYS - 1; bay++) {
      const knee = at((bay + 0.5) / TRUSS_BAYS, foot, z);
      for (const end of [bay, bay + 1]) rib.strut(0x625c4f, at(end / TRUSS_BAYS, -3, z), knee, 0.6);
      rib.strut(0x625c4f, knee, at((bay + 0.5) / TRUSS_BAYS, -3, 0), 0.45);
    }
    for (let post = 1; post <= 6; post++) {
      const id = ribs.part(0xa2c1bd, [0.6, 3, 0.6], at(post / 7, 1.5, z), { hp: 30, tag: 'post' });
      new PartTrim(ribs, id)
        .box(iron, [1.1, 0.5, 1.1], at(post / 7, 0.1, z))
        .box(0xe4af6a, [0.68, 0.5, 0.68], at(post / 7, 2.5, z));
    }
  }
  ribs.batch();
}

/** Pairs of lit posts along the spiral, turquoise on its first turn and amber on its second, and the levels' signs. */
export function buildWayfinding(site: MineSite): void {
  const { route } = site.expanse;
  for (let index = 0; index < route.length; index += MARKER_STRIDE) {
    const { x, y, z } = route[index]!;
    const yaw = routeHeading(route, index);
    const marker = new DestructibleStructure(site.structureContext, {
      x,
      y,
      z,
      yaw,
      kind: 'cave-marker',
      name: 'ОГРАЖДЕНИЕ СНЕСЕНО',
      reward: 5,
    });
    for (const across of [-16, 16]) {
      const post = marker.part(0x788681, [0.4, 3, 0.4], [across, 1.5, 0], { hp: 35, tag: 'post' });
      const colour = index < SPIRAL.decksPerTurn ? 0x63cfd0 : 0xe4af6a;
      const lamp = marker.part(colour, [0.8, 0.5, 0.8], [across, 3, 0], {
        hp: 15,
        supports: [post],
        tag: 'lamp',
        glow: 1.4,
      });
      new PartTrim(marker, post)
        .box(iron, [1, 0.4, 1], [across, 0.1, 0])
        .hazard([across, 0.4, 0], [across, 2.4, 0], 0.46, 0.46);
      new PartTrim(marker, lamp).box(soot, [1, 0.12, 1], [across, 3.31, 0]);
      if (across < 0 && index % SIGN_STRIDE === 0) addLevelSign(site, marker, post, index);
    }
    marker.batch();
  }
}

function addLevelSign(
  { makeCanvas, expanse }: MineSite,
  marker: DestructibleStructure,
  post: number,
  index: number,
): void {
  const colour = '#e5ce94';
  const paint = (way: string) =>
    paintSign(makeCanvas, {
      pixels: [512, 128],
      size: [12, 3],
      ground: '#24343b',
      lines: [
        { text: `ГОРИЗОНТ +${Math.round(expanse.route[index]!.y)} М`, colour, font: 'bold 40px sans-serif', y: 56 },
        { text: way, colour, font: '25px sans-serif', y: 102 },
      ],
    });
  const sign = paint(index === 0 ? 'СПИРАЛЬ ↑ · ПРОЕЗД СКВОЗНОЙ' : 'ВЫРАБОТКИ ← · МОСТЫ →');
  if (!sign) return;
  // Whoever comes down has them on his other hand, and reads the back.
  const back = index === 0 ? undefined : paint('ВЫРАБОТКИ → · МОСТЫ ←');
  if (back) {
    sign.geometry.setDrawRange(0, SIGN_FACE);
    back.geometry.setDrawRange(SIGN_FACE, SIGN_FACE);
    sign.add(back);
  }
  sign.rotation.y = Math.PI;
  hangSign(marker, post, sign, [-16, 5, 0]);
  const bracket = new PartTrim(marker, post).box(iron, [12.2, 0.2, 0.3], [-16, 3.45, 0]);
  for (const side of SIDES) bracket.strut(iron, [-16, 1.4, 0], [-16 + 4 * side, 3.4, 0], 0.18);
}

/** Hangs from the crown of a room's vault. */
export function buildWorkLight({ structureContext }: MineSite, { interior }: CaveRoom): CaveLamp {
  const structure = new DestructibleStructure(structureContext, {
    ...interior,
    kind: 'cave-worklight',
    name: 'ШАХТНЫЙ ФОНАРЬ РАЗБИТ',
    reward: 15,
  });
  const hanger = structure.part(0x506774, [0.3, 10, 0.3], [0, 22, 0], { hp: 25, tag: 'support' });
  const housing = structure.part(0x718894, [3, 0.4, 2], [0, 17, 0], { hp: 25, supports: [hanger], tag: 'lamp' });
  const bulb = structure.part(0xc9e7de, [1.8, 0.4, 1.1], [0, 16.6, 0], {
    hp: 15,
    supports: [housing],
    tag: 'bulb',
    glow: 1.5,
  });
  // The vault's relief may lie a little above the hanger's top.
  new PartTrim(structure, hanger).box(iron, [0.5, 2.4, 0.5], [0, 27.6, 0]);
  const shade = new PartTrim(structure, housing).box(iron, [1.2, 0.6, 1], [0, 17.5, 0]);
  for (const side of SIDES) {
    shade.strut(steel, [1.4 * side, 17.2, 0], [0, 19, 0], 0.1).box(cream, [0.12, 0.6, 2.1], [1.5 * side, 16.75, 0]);
  }
  return { structure: structure.batch(), bulb, position: interior.clone().setY(interior.y + 16) };
}
