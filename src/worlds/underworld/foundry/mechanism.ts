/*
 * Builds one of three machines from a shared shell, with name, label, colours and trim looked up
 * by kind in `LOOKS`. The front faces -z, where the switch sits; parts and trim use the same
 * frame. The look's `trim` runs once body and switch exist, then the bar is added, the parts are
 * batched, and the sign is hung on the bar. The caller gets the switch's id and an `active` flag
 * that starts false.
 */
import { CylinderGeometry } from 'three';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import { DestructibleStructure, PartTrim } from '../../../engine/library';
import type { Triple } from '../../../math/vectors';
import { SIDES } from '../../../models/details/detail-colours';
import type { MechanismKind, MechanismSite } from '../layout/underworld-layout';
import { hangSign } from '../view/hung-sign';
import { type MakeCanvas, paintSign } from '../view/signs';
import { Paints } from './paints';
import { hoop } from './trim';

/** It goes off once, when its switch is destroyed by whatever cause. */
export interface FoundryMechanism {
  readonly kind: MechanismKind;
  readonly structure: DestructibleStructure;
  /** Id of the switch. */
  readonly trigger: number;
  active: boolean;
}

interface MechanismLook {
  name: string;
  label: string;
  body: number;
  switch: number;
  /** What tells this machine from the others, on its body and on the face of its switch. */
  trim(body: PartTrim, face: PartTrim): void;
}

const BLUE = 0x58c7ce;
const RED = 0xfb6d3d;
const COPPER = 0xb8703f;
/** z of the switch's face. */
const FACE = -3.65;

/**
 * The `Record` type demands an entry for each kind, so a new `MechanismKind` won't compile until
 * it has a look.
 */
const LOOKS: Record<MechanismKind, MechanismLook> = {
  sluice: {
    name: 'ШЛЮЗ / ВОДА ОСТУЖАЕТ ЛАВУ',
    label: 'ШЛЮЗ → КАМЕННЫЙ МОСТ',
    body: Paints.teal,
    switch: BLUE,
    trim(body, face) {
      body
        .strut(Paints.steel, [1, 5, 0.4], [4.4, 4.8, 1.6], 2.2)
        .strut(Paints.soot, [4, 4.82, 1.46], [4.5, 4.8, 1.64], 2.7);
      for (const y of [2.3, 3, 3.7]) {
        // A zigzag through five points, x from -1 to 1 in steps of 0.5, with y 0.16 below and
        // above the line in turn.
        const wave = (step: number): Triple => [0.5 * step - 1, y + (step % 2 ? 0.16 : -0.16), FACE];
        for (let step = 0; step < 4; step++) face.strut(Paints.soot, wave(step), wave(step + 1), 0.17);
      }
    },
  },
  pressure: {
    name: 'КОТЁЛ / ВЫБЕЙ КРАСНЫЙ ВЕНТИЛЬ',
    label: 'ВЕНТИЛЬ → ПАРОВОЙ УДАР',
    body: Paints.darkRust,
    switch: RED,
    trim(body, face) {
      body
        .box(Paints.cream, [1.2, 1.2, 0.5], [0, 5.9, -2.45])
        .strut(Paints.soot, [0, 5.7, -2.72], [0.4, 6.3, -2.72], 0.12);
      for (const side of SIDES) {
        body
          .strut(COPPER, [2 * side, 6, 1], [3.3 * side, 6, 1], 0.7)
          .strut(COPPER, [3.2 * side, 6.3, 1], [3.2 * side, 1, 1], 0.7);
      }
      // Ten points on a circle of radius 1.1 round the switch's middle. Step 10 is a full turn and
      // meets step 0, which closes the rim; the even steps below get the five spokes.
      const rim = (step: number): Triple => [
        1.1 * Math.sin((step * Math.PI) / 5),
        3 + 1.1 * Math.cos((step * Math.PI) / 5),
        FACE - 0.2,
      ];
      for (let step = 0; step < 10; step++) {
        face.strut(Paints.soot, rim(step), rim(step + 1), 0.24);
        if (step % 2 === 0) face.strut(Paints.soot, [0, 3, FACE], rim(step), 0.16);
      }
    },
  },
  magnet: {
    name: 'МАГНИТ / СБРОСЬ МЕТАЛЛ НА ПЕЧЬ',
    label: 'МАГНИТ → ОБВАЛ ЛОМА',
    body: Paints.iron,
    switch: BLUE,
    trim(body, face) {
      // Seven bands, from 2.4 to 6, between the shell's own hoops at 1.3 and 7.2.
      for (let y = 2.4; y < 6.2; y += 0.6) hoop(body, COPPER, y, 0.4, 0.16);
      face.strut(Paints.soot, [0.45, 4.1, FACE], [-0.45, 2.95, FACE], 0.26);
      face
        .strut(Paints.soot, [-0.5, 3, FACE], [0.5, 3, FACE], 0.26)
        .strut(Paints.soot, [0.45, 3.05, FACE], [-0.45, 1.9, FACE], 0.26);
    },
  },
};

/**
 * Unit diameter and height, so that a part's size can serve as its scale; `hoop` reads half of
 * `scale.x` as the radius. All machines share this one geometry.
 */
const eightSided = new CylinderGeometry(0.5, 0.5, 1, 8);

class Machine extends DestructibleStructure {
  /** The hit report names it by this. */
  hitLabel?: MechanismKind;
}

export function buildMechanism(
  ctx: StructureContext,
  makeCanvas: MakeCanvas,
  { kind, x, z }: MechanismSite,
): FoundryMechanism {
  const look = LOOKS[kind];
  const structure = new Machine(ctx, { x, y: 0, z, kind: 'underworld-machine', name: look.name, reward: 100 });
  structure.hitLabel = kind;
  const trimOf = (id: number) => new PartTrim(structure, id);

  const base = trimOf(structure.part(Paints.concrete, [7, 1, 7], [0, 0.5, 0], { hp: 200 }));
  for (const side of SIDES) base.hazard([-3.5, 0.55, 3.5 * side], [3.5, 0.55, 3.5 * side], 0.7);
  const body = trimOf(structure.part(look.body, [5, 7, 5], [0, 4, 0], { geometry: eightSided, hp: 150 }));
  for (const y of [1.3, 7.2]) hoop(body, Paints.soot, y, 0.6);
  // The weakest part of the machine, 38 hp against 90 to 200. Its front lies at -3 - 0.6 = -3.6,
  // so trim at `FACE` stands 0.05 proud of it.
  const trigger = structure.part(look.switch, [3, 3, 1.2], [0, 3, -3], { hp: 38, tag: 'switch', glow: 0.85 });
  const face = trimOf(trigger);
  for (const side of SIDES) {
    face
      .box(Paints.cream, [3.4, 0.2, 0.5], [0, 3 + 1.6 * side, -3.45])
      .box(Paints.cream, [0.2, 3.4, 0.5], [1.6 * side, 3, -3.45]);
    structure.part(Paints.ochre, [0.4, 7, 0.4], [2.5 * side, 4, -2.5], { hp: 90 });
  }
  look.trim(body, face);
  const bar = structure.part(Paints.iron, [8, 0.5, 1], [0, 8, 0], { hp: 100 });
  for (const side of SIDES) {
    const trim = trimOf(bar).box(Paints.iron, [0.3, 0.7, 0.3], [3.4 * side, 8.55, 0]);
    trim.strut(Paints.ochre, [2.5 * side, 7.4, -2.6], [2.5 * side, 8, 0], 0.4);
  }
  structure.batch();

  // 512 / 96 and 12 / 2.25 are both 5.33, so the lettering isn't stretched; change one pair and
  // the other must follow.
  const sign = paintSign(makeCanvas, {
    pixels: [512, 96],
    size: [12, 2.25],
    ground: '#14232a',
    lines: [{ text: look.label, colour: '#d8ceb4', font: 'bold 25px sans-serif', y: 58 }],
  });
  hangSign(structure, bar, sign, [0, 10, 0]);
  return { kind, structure, trigger, active: false };
}
