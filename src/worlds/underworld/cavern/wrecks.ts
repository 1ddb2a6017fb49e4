import { CylinderGeometry, Euler, Quaternion } from 'three';
import type { StructureContext } from '../../../engine/contracts/structure-context';
import { DestructibleStructure, PartTrim } from '../../../engine/library';
import { SIDES } from '../../../models/details/detail-colours';
import { MineColours } from '../industry/mine-site';
import type { WreckSite } from '../layout/underworld-layout';

const { soot, iron, rust, cream, glass } = MineColours;
const PLATES = [0x4d6468, 0x6b5242, 0x445a60] as const;
const RED_LEAD = 0x7c3a2c;
const RIB = 0x5e4636;
/** Frames to each side of the middle one, and their spacing in m. */
const FRAMES = 4;
const SPACING = 4;
const FUNNEL = new CylinderGeometry(0.5, 0.5, 1, 8);

/** The broken-off middle of a ship, aground with a list. */
export function buildWreck(context: StructureContext, { x, z, yaw }: WreckSite): DestructibleStructure {
  const place = { x, y: 0, z };
  const name = 'КОРАБЕЛЬНЫЙ ЛОМ РАССЫПАЛСЯ';
  const wreck = new DestructibleStructure(context, { ...place, yaw, kind: 'cave-wreck', name, reward: 180 });
  wreck.moveTo(place, new Quaternion().setFromEuler(new Euler(0.13, yaw, 0.12)));
  for (let frame = -FRAMES; frame <= FRAMES; frame++) {
    const along = SPACING * frame;
    for (const side of SIDES) addSide(wreck, frame, side);
    const deck = new PartTrim(wreck, wreck.part(0x665a4a, [17, 0.6, 3.8], [0, 2, along], { hp: 65, tag: 'deck' }));
    deck.box(RIB, [16.6, 0.7, 0.4], [0, 1.4, along]).box(RIB, [0.5, 4.4, 0.5], [0, -0.6, along]);
    if (frame === 1 || frame === 3)
      deck.box(rust, [8, 0.7, 3.2], [0, 2.6, along]).box(soot, [7.2, 0.1, 2.4], [0, 2.93, along]);
    if (frame === 2) addDerrick(deck, along);
    wreck.part(RED_LEAD, [12, 0.5, 3.8], [0, -3, along], { hp: 70, tag: 'keel' });
  }
  addDeckhouse(wreck);
  return wreck.batch();
}

function addSide(wreck: DestructibleStructure, frame: number, side: number): void {
  const [x, z] = [9 * side, SPACING * frame];
  const rib = wreck.beam(RIB, [7 * side, -2, z], [x, 7, z], 0.6, { hp: 65, tag: 'rib' });
  const wear = Math.abs(Math.round(5 * frame + 2 * side));
  const plate = new PartTrim(
    wreck,
    wreck.part(PLATES[wear % 3]!, [0.5, 8, 3.8], [x, 3, z], { hp: 48, supports: [rib], tag: 'hull' }),
  );
  plate
    .box(RED_LEAD, [0.58, 2.6, 3.82], [x, 0.28, z])
    .box(cream, [0.6, 0.22, 3.84], [x, 1.7, z])
    .box(iron, [0.9, 0.3, 3.9], [x, 7, z])
    .box(RIB, [0.4, 8, 0.3], [x, 3, z + 2])
    .box(0x9a8a62, [0.62, 1, 1], [x, 5.2, z])
    .box(soot, [0.66, 0.7, 0.7], [x, 5.2, z]);
  // Rust runs down from the porthole and the scuppers.
  for (let run = 0; run < 3; run++) {
    const length = 0.9 + 0.55 * ((wear + 2 * run) % 5);
    plate.box(rust, [0.55, length, 0.2 + 0.12 * run], [x, (run === 1 ? 4.7 : 6.8) - length / 2, z + 1.25 * (run - 1)]);
  }
  if (wear % 4) plate.railing(rust, [x, 7.1, z - 1.8], [x + 0.25 * (wear % 3), 7.1, z + 1.8], 1.2);
  if (Math.abs(frame) < FRAMES) return;
  // Stringers stick out where bow and stern were torn off.
  const torn = new PartTrim(wreck, rib);
  for (const y of [0.5, 2.6, 4.6, 6.7]) {
    const reach = 2.6 + ((3 * y + wear) % 2.2);
    torn.strut(RIB, [x, y, z], [x - 0.3 * side * reach, y + 0.4 * Math.sin(3 * y), z + Math.sign(frame) * reach], 0.34);
  }
}

function addDerrick(deck: PartTrim, z: number): void {
  deck
    .box(iron, [2.2, 1.3, 1.6], [0, 2.9, z])
    .strut(0x9a8a62, [0, 2.3, z], [0.5, 15, z + 0.6], 0.55)
    .strut(0x9a8a62, [-2.4, 12.2, z + 0.5], [3.2, 12.9, z + 0.5], 0.28)
    .strut(rust, [0, 4, z], [-5, 9, z + 6], 0.36)
    .strut(soot, [0.5, 14.6, z + 0.6], [-5, 9, z + 6], 0.09)
    .strut(soot, [-5, 9, z + 6], [-5.4, 5, z + 6.5], 0.09);
}

function addDeckhouse(wreck: DestructibleStructure): void {
  const bridge = new PartTrim(wreck, wreck.part(0x9aa196, [9, 8, 9], [0, 6, -9], { hp: 160, tag: 'bridge' }));
  bridge
    .box(iron, [10, 0.35, 10], [0, 10.1, -9])
    .box(iron, [13.5, 0.3, 4], [0, 6.5, -7])
    .box(soot, [1.3, 2.5, 0.1], [-2.4, 3.6, -4.46])
    .strut(rust, [1, 10, -8], [1.6, 14.5, -8.4], 0.3)
    .box(cream, [3, 0.35, 0.4], [1.45, 13.2, -8.3]);
  for (const side of SIDES) {
    bridge
      .railing(rust, [4.8 * side, 10.2, -13.6], [4.8 * side, 10.2, -4.4])
      .railing(rust, [6.6 * side, 6.6, -8.8], [6.6 * side, 6.6, -5.2]);
    for (const z of [-12, -9.5, -7])
      bridge.box(glass, [0.1, 0.8, 0.8], [4.52 * side, 4.9, z]).box(rust, [0.08, 1.9, 0.3], [4.52 * side, 3.5, z]);
  }
  wreck.part(glass, [7, 1.4, 0.2], [0, 8, -4.4], { hp: 35, tag: 'window' });
  const funnel = new PartTrim(wreck, wreck.part(0x8a5a34, [3, 12, 3], [0, 10, -15], { geometry: FUNNEL, hp: 80 }));
  funnel.box(iron, [4, 2.2, 3.4], [0, 3.3, -15]).strut(iron, [1.7, 4, -15], [1.7, 15, -15], 0.3);
  for (let face = 0; face < 8; face++) {
    const rim = (corner: number, y: number) =>
      [1.42 * Math.sin((corner * Math.PI) / 4), y, 1.42 * Math.cos((corner * Math.PI) / 4) - 15] as const;
    funnel
      .strut(soot, rim(face, 15.8), rim(face + 1, 15.8), 0.5)
      .strut(cream, rim(face, 13.4), rim(face + 1, 13.4), 0.4);
  }
}
