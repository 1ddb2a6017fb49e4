import type { Triple } from '../../../math/vectors';
import { geometryHull } from '../../../models/kit/geometry-hull';
import type { DestructibleStructure } from '../model/destructible-structure';
import type { PartOptions } from '../model/structure-part';
import { ENVELOPE_GEOMETRY, ENVELOPE_PAINTED_GEOMETRY, envelopeMaterial, insideEnvelope } from './airship-envelope';

/** Hit points of the untouched envelope. */
export const ENVELOPE_HP = 180;

/** Everything hangs on the envelope. z runs to the nose. Returns the ids that the ship keeps. */
export function buildAirshipParts(ship: DestructibleStructure) {
  const core = ship.part(0xd2cbb2, [12, 12, 38], [0, 0, 0], {
    tag: 'envelope',
    hp: ENVELOPE_HP,
    geometry: ENVELOPE_PAINTED_GEOMETRY,
    convex: geometryHull(ENVELOPE_GEOMETRY),
    inside: insideEnvelope,
    material: envelopeMaterial,
    marks: { debrisMass: 940 },
  });

  const hang = (tag: string, colour: number, size: Triple, position: Triple, hp: number, options?: PartOptions) =>
    ship.part(colour, size, position, { tag, hp, supports: [core], ...options });
  const gondola = hang('gondola', 0x506758, [4.3, 2.3, 6.8], [0, -7, 1], 60, { marks: { debrisMass: 240 } });
  const engines: number[] = [];
  const props: number[] = [];
  for (const side of [-1, 1]) {
    const x = 2.7 * side;
    engines.push(hang('engine', 0x3c4d49, [1.4, 1.1, 2.5], [x, -6, 1], 32, { marks: { debrisMass: 60 } }));
    props.push(hang('propeller', 0x91a9ac, [0.06, 2.8, 0.2], [x, -6, 2.35], 10, { collide: false }));
    const rope: PartOptions = { tag: 'rope', hp: 10, supports: [core], collide: false };
    ship.beam(0x616e63, [x, -1.8, -1.5], [0.6 * x, -5.9, -1.5], 0.08, rope);
  }
  hang('fin', 0x6a795c, [0.25, 5.5, 6.5], [0, 2.2, -15.5], 25, { collide: false });
  hang('fin', 0x6a795c, [8, 0.22, 6], [0, 0, -15.5], 25, { collide: false });
  return { core, gondola, engines, props };
}
