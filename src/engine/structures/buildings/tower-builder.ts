import type { Triple } from '../../../math/vectors';
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import { STRUCTURE_GEOMETRIES } from '../model/structure-geometry';

const SIDES = [-1, 1] as const;
const RADAR_HEIGHT = 15; // m
const CELL_HEIGHT = 28;
const STOREY = 4;

/** A lattice on four feet: it stands while one of them is left. */
export function buildTower(ctx: StructureContext, site: FlatPose, { radar = false } = {}): DestructibleStructure {
  const tower = new DestructibleStructure(ctx, {
    ...site,
    kind: radar ? 'radar' : 'celltower',
    name: radar ? 'РАДАР ОГЛОХ' : 'СВЯЗЬ ПРОПАЛА',
    reward: radar ? 300 : 220,
  });
  const height = radar ? RADAR_HEIGHT : CELL_HEIGHT;
  const platform = raiseLattice(tower, height);
  if (radar) mountDish(tower, height, platform);
  else mountAntennas(tower, height, platform);

  const cabinet = tower.part(0x718582, [5, 2.5, 3], [-6, 1.25, 0], { tag: 'cabinet', hp: 45 });
  tower.part(0x344c53, [1.7, 1.7, 0.1], [-6, 1.15, 1.54], { tag: 'door', hp: 16, supports: [cabinet] });
  tower.landmark = true;
  return tower.batch();
}

function raiseLattice(tower: DestructibleStructure, height: number): number {
  const supports = [-2.5, 2.5].flatMap((x) =>
    [-2.5, 2.5].map((z) => tower.part(0xb29e78, [0.45, 2.4, 0.45], [x, 1.2, z], { tag: 'support', hp: 35 })),
  );
  const brace = (a: Triple, b: Triple) => tower.beam(0x6c8485, a, b, 0.19, { tag: 'brace', hp: 20, supports });
  const halfWidthAt = (y: number) => 2.5 * (1 - y / (1.6 * height));
  for (let y = 0; y < height; y += STOREY) {
    const low = halfWidthAt(y);
    const high = halfWidthAt(y + STOREY);
    for (const side of SIDES) {
      brace([side * low, y, -low], [side * high, y + STOREY, high]);
      brace([-low, y, side * low], [high, y + STOREY, side * high]);
    }
  }
  for (const x of SIDES) {
    for (const z of SIDES) {
      tower.beam(0x546e70, [2.5 * x, 1, 2.5 * z], [x, height, z], 0.3, { tag: 'column', hp: 35, supports });
    }
  }
  return tower.part(0x587478, [4, 0.22, 4], [0, height, 0], { tag: 'platform', hp: 35, supports });
}

function mountDish(tower: DestructibleStructure, height: number, platform: number): void {
  const mast = tower.part(0x4e646c, [0.45, 2.8, 0.45], [0, height + 1.4, 0], {
    tag: 'mast',
    hp: 25,
    supports: [platform],
  });
  const dish = tower.part(0xd5d7c2, [7, 2.1, 7], [0, height + 3.7, 0], {
    geometry: STRUCTURE_GEOMETRIES.dish,
    rotation: [Math.PI / 3, 0, 0],
    tag: 'dish',
    hp: 45,
    supports: [mast],
    doubleSided: true,
  });
  for (const x of [-2.3, 2.3]) {
    tower.beam(0x688f8b, [x, height + 3.7, 1], [0, height + 5.3, 3], 0.12, {
      tag: 'dishRib',
      hp: 14,
      supports: [dish],
      collide: false,
    });
  }
  tower.part(0xb5ad87, [0.3, 0.3, 0.6], [0, height + 5.3, 3], { tag: 'feed', hp: 14, supports: [dish] });
}

function mountAntennas(tower: DestructibleStructure, height: number, platform: number): void {
  for (let i = 0; i < 3; i++) {
    const turn = (i * 2 * Math.PI) / 3;
    tower.part(0xe4dfc8, [0.5, 4, 0.38], [1.6 * Math.sin(turn), height + 1.4, 1.6 * Math.cos(turn)], {
      rotation: [0, turn, 0],
      tag: 'antenna',
      hp: 30,
      supports: [platform],
    });
  }
  tower.part(0xdd6e45, [0.18, 0.35, 0.18], [0, height + 4, 0], {
    tag: 'beacon',
    hp: 12,
    supports: [platform],
    collide: false,
  });
}
