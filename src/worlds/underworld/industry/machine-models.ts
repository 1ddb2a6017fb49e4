import type { StructureContext } from '../../../engine/contracts/structure-context';
import { DestructibleStructure } from '../../../engine/library';
import type { Point3 } from '../../../math/vectors';
import { SIDES } from '../../../models/details/detail-colours';
import { trimCarrier, trimDrill, trimExcavator } from './machine-trim';
import { PartForms } from './part-forms';

export type MachineKind = 'excavator' | 'drill';

const NAMES = { excavator: 'ЭКСКАВАТОР РАЗОБРАН', drill: 'БУРОВАЯ УСТАНОВКА РАЗОБРАНА' } as const;

/** A tracked carrier with the blue switch at its rear, and its tool in front. `arm` has the ids of the parts that move. */
export function buildMachine(context: StructureContext, kind: MachineKind, place: Point3, yaw: number) {
  const site = { ...place, yaw, kind: `cave-${kind}`, name: NAMES[kind], reward: 160 } as const;
  const structure = new DestructibleStructure(context, site);
  const tracks = SIDES.map((side) => {
    const track = structure.part(0x303c43, [2.1, 2, 12], [3.5 * side, 1, 0], {
      geometry: PartForms.track,
      hp: 130,
      tag: 'track',
    });
    for (let pad = -2; pad <= 2; pad++) {
      structure.part(0x586366, [2.3, 1.2, 0.55], [3.5 * side, 1.7, 2.3 * pad], { hp: 28, supports: [track] });
    }
    return track;
  });
  const chassis = structure.part(0xba8c45, [7, 2, 9], [0, 3, 0], { hp: 180, supports: tracks, tag: 'chassis' });
  const supports = [chassis];
  const cab = structure.part(0x5b8b9a, [3.8, 4, 4], [-1.7, 6, -2], {
    geometry: PartForms.cab,
    hp: 85,
    supports,
    tag: 'cab',
  });
  const roof = structure.part(0xdec687, [4.3, 0.5, 4.6], [-1.7, 8.3, -2], { hp: 45, supports });
  const switchId = structure.part(0x56d8e0, [1.3, 1.3, 0.55], [3, 4, -4.7], {
    hp: 36,
    tag: 'mining-switch',
    glow: 0.9,
  });
  trimCarrier(structure, { tracks, chassis, cab, roof });
  const arm = kind === 'excavator' ? addExcavatorArm(structure, chassis) : addDrillRig(structure, chassis);
  return { structure: structure.batch(), switchId, arm };
}

function addExcavatorArm(structure: DestructibleStructure, chassis: number): number[] {
  const boom = structure.beam(0xd3a052, [1, 5, 1], [1, 12, 8], 1.25, { hp: 105, supports: [chassis], tag: 'boom' });
  const stick = structure.beam(0xd3a052, [1, 12, 8], [1, 5, 16], 1, { hp: 90, supports: [boom], tag: 'stick' });
  const piston = structure.beam(0xa8b6b5, [1, 5.5, 1], [1, 10, 7], 0.35, {
    hp: 45,
    supports: [chassis],
    tag: 'piston',
  });
  const bucket = structure.part(0x72634b, [5, 3, 4], [1, 3.5, 17], {
    geometry: PartForms.bucket,
    hp: 100,
    supports: [stick],
    tag: 'bucket',
  });
  const teeth = [-1, 0, 1, 2, 3].map((x) =>
    structure.part(0xb5a47f, [0.55, 1.4, 0.8], [x, 1.8, 18.5], {
      geometry: PartForms.tooth,
      hp: 20,
      supports: [bucket],
      tag: 'tooth',
    }),
  );
  trimExcavator(structure, { chassis, boom, stick, bucket });
  return [boom, stick, piston, bucket, ...teeth];
}

function addDrillRig(structure: DestructibleStructure, chassis: number): number[] {
  const mast = structure.part(0xc19d58, [2.2, 25, 2.2], [2.5, 15, 3], { hp: 170, supports: [chassis], tag: 'mast' });
  const supports = [mast];
  for (let rung = 0; rung < 8; rung++) {
    structure.part(0x6b797c, [4, 0.35, 0.7], [2.5, 5 + 2.5 * rung, 3], { hp: 28, supports, tag: 'rung' });
  }
  const bit = structure.part(0xb8c6c9, [0.65, 18, 0.65], [2.5, 12, 5], {
    geometry: PartForms.rod,
    hp: 110,
    supports,
    tag: 'drill-bit',
  });
  const head = structure.part(0x687b84, [3, 4, 3], [2.5, 3, 5], {
    geometry: PartForms.crystal,
    rotation: [Math.PI, 0, 0],
    hp: 100,
    supports,
    tag: 'drill-head',
  });
  trimDrill(structure, { mast, bit, head });
  return [bit, head];
}
